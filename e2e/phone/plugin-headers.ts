import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import type { PhoneKind } from './native';

const ROOT = join(import.meta.dirname, '../..');

interface Header {
  readonly name: string;
  readonly methods: readonly { readonly name: string; readonly rtype?: string }[];
}

/** What each system finds in every plugin. */
const INHERITED = [
  { name: 'addListener' },
  { name: 'removeListener' },
  ...['removeAllListeners', 'checkPermissions', 'requestPermissions'].map(promised),
];
const SOURCES = { android: 'android/src/main/**/*.{java,kt}', ios: 'ios/**/*.{swift,m}' };

/** The plugins of the app with their methods, read from their native sources as the bridge tells them. */
export function pluginHeaders(kind: PhoneKind): Header[] {
  const { dependencies } = JSON.parse(readFileSync(join(ROOT, 'package.json'), 'utf8'));
  return Object.keys(dependencies)
    .map((name) => join(ROOT, 'node_modules', name))
    .filter((folder) => JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')).capacitor)
    .map((folder) => {
      const paths = globSync(SOURCES[kind], { cwd: folder });
      const sources = paths.map((path) => readFileSync(join(folder, path), 'utf8'));
      const found = sources.map(kind === 'ios' ? onIos : onAndroid).find((header) => !!header);
      if (!found) throw new Error(`No plugin for ${kind} in ${folder}`);
      return { name: found.name, methods: [...INHERITED, ...found.methods] };
    });
}

function promised(name: string) {
  return { name, rtype: 'promise' };
}

function onAndroid(source: string): Header | undefined {
  const [, options, className] =
    /@CapacitorPlugin(\([^]*?\))?\s+(?:public )?class (\w+)/.exec(source) ?? [];
  if (!className) return undefined;
  const name = /\bname = "(\w+)"/.exec(options ?? '')?.[1] ?? className;
  const methods = /@PluginMethod(\(.*?\))?\s+(?:(?:public|override) )*(?:void|fun) (\w+)/g;
  return {
    name,
    methods: [...source.matchAll(methods)].map(([, how = '', method]) =>
      how.includes('RETURN_CALLBACK') ? { name: method, rtype: 'callback' } : promised(method),
    ),
  };
}

function onIos(source: string): Header | undefined {
  const name = /let jsName = "(\w+)"|CAP_PLUGIN\(\w+, "(\w+)"/.exec(source);
  if (!name) return undefined;
  const methods = /(?:CAPPluginMethod\(name: "|\.init\(#selector\(|CAP_PLUGIN_METHOD\()(\w+)(.*)/g;
  return {
    name: name[1] ?? name[2],
    methods: [...source.matchAll(methods)].map(([, method, how]) =>
      how.includes('ReturnCallback') ? { name: method, rtype: 'callback' } : promised(method),
    ),
  };
}
