import type { CapacitorConfig } from '@capacitor/cli';

const config: CapacitorConfig = {
  appId: 'app.tarvo.field',
  appName: 'Tarvo',
  webDir: 'dist/app',
  plugins: {
    CapacitorSQLite: {
      // The default would be the Documents folder, which iOS shows to the user.
      iosDatabaseLocation: 'Library/CapacitorDatabase',
      iosIsEncryption: false,
      androidIsEncryption: false,
    },
  },
};

export default config;
