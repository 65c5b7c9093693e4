import { spawnSync } from 'node:child_process';
import { globSync, readFileSync, realpathSync, writeFileSync } from 'node:fs';
import { join, relative, sep } from 'node:path';

// @ts-expect-error it comes without types
import { JSDOM } from 'jsdom';

import { buildNumber } from './build-number.ts';
import { buildWithSettings } from './build.ts';
import { giveUp } from './give-up.ts';
import { readSettings } from './settings.ts';
import { oldestSystems } from './systems.ts';

/**
 * `npm run phones`: puts the built app, its plugins and its version into the shells for Android and iOS,
 * and checks what can be checked without the tools that build them.
 */
const ROOT = join(import.meta.dirname, '..');
const read = (path: string) => readFileSync(join(ROOT, path), 'utf8');
const find = (...patterns: string[]) =>
  globSync(patterns, { cwd: ROOT, exclude: ['**/public/**', '**/build/**'] });

const { version, dependencies } = JSON.parse(read('package.json'));
const build = buildNumber(version);
if (!build)
  giveUp(
    `The stores can't count with version ${version} of package.json: give it three numbers from 0 to 99, as in 1.2.3.`,
  );

const use = await buildWithSettings();
const cap = ['node_modules/@capacitor/cli/bin/capacitor', 'sync'];
// without a status somebody has ended it
if (spawnSync(process.execPath, cap, { cwd: ROOT, stdio: 'inherit' }).status !== 0)
  giveUp('The app could not be put into the shells; the reason stands above.');
writeFileSync(
  join(ROOT, 'android/app/version.gradle'),
  `android {
    defaultConfig {
        versionCode = ${build}
        versionName = "${version}"
    }
}
`,
);
writeFileSync(
  join(ROOT, 'ios/version.xcconfig'),
  `MARKETING_VERSION = ${version}\nCURRENT_PROJECT_VERSION = ${build}\n`,
);

/** Asked for by plugins, but only for what the app doesn't do with them. */
const UNUSED = ['READ_PHONE_STATE', 'MODIFY_AUDIO_SETTINGS'];

const faults: string[] = [];
const check = (good: boolean, fault: string) => void (good || faults.push(fault));

const plugins = Object.keys(dependencies)
  .map((name) => ({ name, folder: `node_modules/${name}` }))
  .filter(({ folder }) => JSON.parse(read(`${folder}/package.json`)).capacitor);

const forms = find(
  '{android/app/src,ios/App}/**/*.{xml,plist,storyboard,xcprivacy}',
  'native/**/*.xml',
);
for (const path of forms)
  try {
    new JSDOM(read(path), { contentType: 'application/xml' });
  } catch (error) {
    faults.push(`${path} is not well-formed: ${error}`);
  }

// Android joins the manifests of the plugins with that of the app.
const ownManifest = 'android/app/src/main/AndroidManifest.xml';
const manifests = [
  ownManifest,
  ...plugins.map(({ folder }) => `${folder}/android/src/main/AndroidManifest.xml`),
].map(read);
for (const [, type] of manifests.join('\n').matchAll(/foregroundServiceType="(\w+)"/g))
  for (const permission of ['FOREGROUND_SERVICE', `FOREGROUND_SERVICE_${type!.toUpperCase()}`])
    check(
      manifests.some((text) => text.includes(`"android.permission.${permission}"`)),
      `A service of type ${type} needs Android's permission ${permission}`,
    );
const onAndroid = read('android/app/src/main/assets/capacitor.plugins.json');
const minSdk = Number(/minSdkVersion = (\d+)/.exec(read('android/variables.gradle'))?.[1]);
check(
  !manifests.some((text) => text.includes('neverForLocation')),
  'neverForLocation hides beacons from the Bluetooth scan',
);
const systems = await oldestSystems();
const {
  appId,
  android,
  plugins: options,
} = JSON.parse(read('android/app/src/main/assets/capacitor.config.json'));
check(
  android?.minWebViewVersion === systems.chrome,
  `The app needs the WebView ${systems.chrome}; capacitor.config.ts names another`,
);
for (const needed of [
  '"android.permission.INTERNET"',
  'allowBackup="false"',
  'dataExtractionRules=',
  'messaging.default_notification_icon',
])
  check(read(ownManifest).includes(needed), `${ownManifest} lacks ${needed}`);
const resources = [...read(ownManifest).matchAll(/@((?:drawable|mipmap|xml)\/\w+)/g)];
for (const name of [
  ...resources.map(([, name]) => name),
  `drawable/${options.LocalNotifications?.smallIcon}`,
])
  check(
    find(`android/app/src/main/res/${name!.replace('/', '*/')}.*`).length > 0,
    `Android lacks its ${name}`,
  );

const onIos = read('ios/App/CapApp-SPM/Package.swift');
const info = read('ios/App/App/Info.plist');
const project = read('ios/App/App.xcodeproj/project.pbxproj');
const iosVersion = Math.min(
  ...[...project.matchAll(/IPHONEOS_DEPLOYMENT_TARGET = (\d+)/g)].map(([, version]) =>
    Number(version),
  ),
);
check(
  iosVersion >= systems.ios,
  `The app needs iOS ${systems.ios}; Xcode's project accepts ${iosVersion}`,
);
const reasons = read('ios/App/App/PrivacyInfo.xcprivacy');
check(project.includes('PrivacyInfo.xcprivacy in Resources'), "Xcode doesn't know PrivacyInfo");
check(
  info.includes('<string>location</string>'),
  'Info.plist lacks the background mode "location"',
);

for (const { name, folder } of plugins) {
  check(onAndroid.includes(`"${name}"`), `${name} is not registered for Android`);
  const path = relative(join(ROOT, 'ios/App/CapApp-SPM'), realpathSync(join(ROOT, folder)));
  check(onIos.includes(`"${path.replaceAll(sep, '/')}"`), `${name} is not registered for iOS`);

  const needsSdk = Number(
    /minSdkVersion.*: (\d+)/.exec(read(`${folder}/android/build.gradle`))?.[1],
  );
  check(!(needsSdk > minSdk), `${name} needs Android's SDK ${needsSdk}`);
  const needsIos = Number(/\.iOS\(\.v(\d+)/.exec(read(`${folder}/Package.swift`))?.[1]);
  check(!(needsIos > iosVersion), `${name} needs iOS ${needsIos}`);

  const sources = find(`${folder}/android/src/main/**/*.{java,kt}`).map(read).join('\n');
  const asked = [...sources.matchAll(/@CapacitorPlugin\([^]*?\bclass /g)].join('\n');
  for (const [, permission] of asked.matchAll(/permission\.([A-Z_]+)/g))
    check(
      UNUSED.includes(permission) ||
        manifests.some((text) => text.includes(`"android.permission.${permission}"`)),
      `${name} needs Android's permission ${permission}`,
    );
  const told = find(`${folder}/README.md`, `${folder}/ios/**/*.swift`).map(read).join('\n');
  for (const [key] of told.matchAll(/NS\w+UsageDescription/g))
    for (const path of ['Info.plist', 'de.lproj/InfoPlist.strings', 'en.lproj/InfoPlist.strings'])
      check(read(`ios/App/App/${path}`).includes(key), `${name} needs ${key} in ${path}`);
  for (const [, reason = ''] of told.matchAll(
    /<string>(NSPrivacyAccessed\w+|[\dA-F]{4}\.\d)<\/string>/g,
  ))
    check(reasons.includes(reason), `${name} needs ${reason} in PrivacyInfo.xcprivacy`);
}

for (const language of ['de', 'en'])
  check(project.includes(`${language}.lproj/InfoPlist.strings`), `Xcode doesn't know ${language}`);
for (const own of ['MARKETING_VERSION', 'CURRENT_PROJECT_VERSION'])
  check(!project.includes(own), `Xcode's project names a ${own}, which hides that of package.json`);

const cloud = readSettings()?.firebaseConfig;
if (cloud?.appId) {
  const file = 'android/app/google-services.json';
  const services = find(file).map(read).join();
  // without it Android ends the app when that registers for push messages
  check(
    [cloud.projectId, appId].every((name) => services.includes(`"${name}"`)),
    `Push messages need ${file}: download it from the cloud project ${cloud.projectId}, for the app ${appId}`,
  );
}

if (faults.length) giveUp([...new Set(faults)].join('\n'));
console.log(`The shells have ${plugins.length} plugins and what these need.\n${use}`);
if (cloud?.appId && !find('ios/App/**/*.entitlements').map(read).join().includes('aps-environment'))
  console.log(
    'Push messages reach no iPhone yet: in Xcode, add "Push Notifications" under Signing & Capabilities.',
  );
