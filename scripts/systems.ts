import { join } from 'node:path';

const ROOT = join(import.meta.dirname, '..');

/** The oldest versions that a build is made for; an update of Angular raises them. */
interface Systems {
  chrome: number;
  firefox: number;
  ios: number;
  safari: number;
}

export async function oldestSystems(): Promise<Systems> {
  // slow to load, and most starts don't build
  const angular = await import('@angular/build/private');
  const browsers = angular.getSupportedBrowsers(ROOT, console);
  const targets = angular.transformSupportedBrowsersToTargets(browsers);
  const version = (name: string) => {
    const target = targets.find((text) => text.startsWith(name));
    if (!target) throw new Error(`Angular doesn't say which ${name} it builds for`);
    return parseInt(target.slice(name.length));
  };
  return {
    chrome: version('chrome'),
    firefox: version('firefox'),
    ios: version('ios'),
    safari: version('safari'),
  };
}
