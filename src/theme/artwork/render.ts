// Draws the PNG files of the app from their SVG sources: `node src/theme/artwork/render.ts`
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';

import { needChromium } from '../../../scripts/chromium.ts';

const src = fileURLToPath(new URL('../../', import.meta.url));
const groups = ['raumgeb', 'mangelstoerung', 'arbeitsablaeufe', 'qualitaet', 'datenaufnahme'];

const images: [source: string, target: string, width: number, height: number][] = [
  ['theme/artwork/logo.svg', 'assets/imgs/logo.png', 256, 256],
  ['theme/artwork/logo.svg', 'assets/icon/favicon.png', 192, 192],
  ...groups.map((name): (typeof images)[number] => [
    `theme/artwork/${name}.svg`,
    `assets/imgs/${name}.png`,
    144,
    144,
  ]),
  ['assets/svg/de.svg', 'assets/imgs/de.png', 120, 80],
  ['assets/svg/en.svg', 'assets/imgs/en.png', 120, 80],
];

const browser = await chromium.launch({ executablePath: needChromium() });
const page = await browser.newPage();
for (const [source, target, width, height] of images) {
  await page.setViewportSize({ width, height });
  await page.setContent(
    `<style>body{margin:0}svg{display:block}</style>${await readFile(src + source, 'utf8')}`,
  );
  await page.screenshot({ path: src + target, omitBackground: true });
}

// iOS cuts the corners of its icon itself, and its start picture to the shape of the screen.
const ios = '../ios/App/App/Assets.xcassets/';
const phone: [target: string, side: number, logo: number][] = [
  ['AppIcon.appiconset/icon.png', 1024, 1024],
  ['Splash.imageset/splash.png', 2732, 640],
];
const logo = await readFile(`${src}theme/artwork/logo.svg`, 'utf8');
for (const [target, side, width] of phone) {
  await page.setViewportSize({ width: side, height: side });
  await page.setContent(
    `<style>
      body { margin: 0; height: 100vh; display: grid; place-items: center; background: #155a78 }
      svg { width: ${width}px }
    </style>${logo}`,
  );
  await page.screenshot({ path: src + ios + target });
}
await browser.close();
