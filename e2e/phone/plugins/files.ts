import {
  appendFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';

import type {
  CopyOptions,
  GetUriOptions,
  MkdirOptions,
  RmdirOptions,
  WriteFileOptions,
} from '@capacitor/filesystem';

import { type Methods, Refusal, type System } from '../native';

/** Where the app's own folders lie. A new iPhone lacks the one that stays out of its cloud. */
const FOLDERS = {
  android: { DATA: 'files', LIBRARY: 'files', LIBRARY_NO_CLOUD: 'files', CACHE: 'cache' },
  ios: {
    DATA: 'Documents',
    LIBRARY: 'Library',
    LIBRARY_NO_CLOUD: 'Library/NoCloud',
    CACHE: 'Library/Caches',
  },
};
const MADE_BY_SYSTEM = {
  android: ['files', 'cache'],
  ios: ['Documents', 'Library/Caches', 'tmp'],
};

/** Android knows what is missing. iOS passes on what its file manager says, under one code. */
const REFUSALS = {
  missing: ['0008', 'does not exist'],
  taken: ['0010', 'already exists, cannot be overwritten'],
  noParent: ['0011', 'Missing parent directory'],
  notEmpty: ['0012', 'Cannot delete directory with children'],
  failed: ['0013', 'failed'],
};

function refuse(reason: keyof typeof REFUSALS, path: string): never {
  const [code, text] = REFUSALS[reason];
  throw new Refusal(`${text}: ${path}`, `OS-PLUG-FILE-${code}`);
}

const isFolder = (path: string) => existsSync(path) && statSync(path).isDirectory();

export function files({ kind, folder }: System): Methods {
  const ios = kind === 'ios';
  for (const made of MADE_BY_SYSTEM[kind]) mkdirSync(join(folder, made), { recursive: true });

  const at = ({ path, directory }: GetUriOptions | { path: string; directory?: undefined }) =>
    directory
      ? join(folder, FOLDERS[kind][directory as keyof (typeof FOLDERS)['ios']], path)
      : decodeURIComponent(path.replace(/^file:\/\//, ''));
  const needParent = (path: string) =>
    existsSync(dirname(path)) ? undefined : refuse('noParent', path);
  const both = (options: CopyOptions) => [
    at({ path: options.from, directory: options.directory! }),
    at({ path: options.to, directory: (options.toDirectory ?? options.directory)! }),
  ];

  const stat = (path: string) => {
    if (!existsSync(path)) return refuse(ios ? 'failed' : 'missing', path);
    const { size, mtimeMs } = statSync(path);
    const type = isFolder(path) ? 'directory' : 'file';
    return { name: basename(path), type, size, mtime: Math.trunc(mtimeMs), uri: uriOf(path) };
  };

  const save = (options: WriteFileOptions, write: typeof appendFileSync) => {
    const path = at(options as GetUriOptions);
    if (options.recursive) mkdirSync(dirname(path), { recursive: true });
    needParent(path);
    const data = options.data as string;
    write(path, options.encoding ? data : Buffer.from(data.replace(/^[^,]*,/, ''), 'base64'));
    return { uri: uriOf(path) };
  };

  const remove = (path: string, recursive: boolean) => {
    if (!existsSync(path)) refuse('missing', path);
    if (!recursive && isFolder(path) && readdirSync(path).length) refuse('notEmpty', path);
    rmSync(path, { recursive: true });
  };

  /** Android looks at both ends first; iOS takes away the old file, then tries. */
  const prepare = ([source, target]: string[]) => {
    if (ios && existsSync(target) && !isFolder(target)) rmSync(target);
    if (!existsSync(source)) refuse(ios ? 'failed' : 'missing', source);
    if (!existsSync(dirname(target))) refuse(ios ? 'failed' : 'noParent', target);
    if (isFolder(target)) refuse(ios ? 'failed' : 'taken', target);
  };

  return {
    getUri: (options: GetUriOptions) => ({ uri: uriOf(at(options)) }),
    stat: (options: GetUriOptions) => stat(at(options)),
    mkdir: (options: MkdirOptions) => {
      const path = at(options as GetUriOptions);
      if (!ios && existsSync(path)) refuse('taken', path);
      if (!options.recursive) needParent(path);
      if (existsSync(path)) refuse('taken', path);
      mkdirSync(path, { recursive: true });
    },
    readdir: (options: GetUriOptions) => {
      const path = at(options);
      if (!isFolder(path)) refuse(ios ? 'failed' : 'missing', path);
      return { files: readdirSync(path).map((name) => stat(join(path, name))) };
    },
    writeFile: (options: WriteFileOptions) => save(options, writeFileSync),
    appendFile: (options: WriteFileOptions) => void save(options, appendFileSync),
    // on iOS it takes folders too, with all they hold
    deleteFile: (options: GetUriOptions) => remove(at(options), ios),
    rmdir: (options: RmdirOptions) => remove(at(options as GetUriOptions), !!options.recursive),
    copy: (options: CopyOptions) => {
      const [source, target] = both(options);
      prepare([source, target]);
      cpSync(source, target, { recursive: true });
      return { uri: uriOf(target) };
    },
    rename: (options: CopyOptions) => {
      const [source, target] = both(options);
      prepare([source, target]);
      renameSync(source, target);
    },
  };
}

/** A folder's address ends without a slash. */
export function uriOf(path: string): string {
  return `file://${path.replace(/\/$/, '').split('/').map(encodeURIComponent).join('/')}`;
}
