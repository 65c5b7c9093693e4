import type { FileEntry } from './files';

/**
 * A file name that came from outside, as a plain name: without folders, and never one that means
 * another place. A name that is already plain stays as it is.
 */
export function safeName(name: string): string {
  const plain = (name.split(/[\\/]/).pop() ?? '').replace(/\p{Cc}/gu, '');
  return /^[.\s]*$/.test(plain) ? '_' : plain;
}

/** The path below the data folder that a relative path or an absolute address means. */
export function pathIn(dataFolder: string, path: string): string {
  const below = path.startsWith(dataFolder) ? path.slice(dataFolder.length) : path;
  const names = below.split('/').filter((name) => name !== '' && name !== '.');
  if (names.includes('..')) throw new Error('A path must stay inside the data folder');
  return names.join('/');
}

/** How an entry of the data folder is told to the rest of the app. */
export function entryAt(dataFolder: string, path: string, isFile: boolean): FileEntry {
  const below = pathIn(dataFolder, path);
  return {
    name: below.slice(below.lastIndexOf('/') + 1),
    isFile,
    nativeURL: dataFolder + below + (isFile || below === '' ? '' : '/'),
  };
}
