import type { CapacitorConfig } from '@capacitor/cli';

const config: CapacitorConfig = {
  appId: 'app.tarvo.field',
  appName: 'Tarvo',
  webDir: 'dist/app',
  // For the log. What the user reads stands in index.html: an `errorPath` would show it after every
  // page that fails to load, too.
  android: { minWebViewVersion: 119 },
  plugins: {
    CapacitorSQLite: {
      // The default would be the Documents folder, which iOS shows to the user.
      iosDatabaseLocation: 'Library/CapacitorDatabase',
      iosIsEncryption: false,
      androidIsEncryption: false,
    },
    LocalNotifications: { smallIcon: 'ic_notification', iconColor: '#155a78' },
  },
};

export default config;
