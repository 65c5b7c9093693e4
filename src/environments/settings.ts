const contact = { name: '', street: '', town: '', phone: '', email: '' };

/** What a build can set. These values stand for all that its settings file leaves out. */
export const EMPTY = {
  production: false,
  /** The cloud project for push messages and cloud sign-in; both stay off while it is empty. */
  firebaseConfig: {
    apiKey: '',
    authDomain: '',
    databaseURL: '',
    projectId: '',
    storageBucket: '',
    messagingSenderId: '',
    appId: '',
  },
  /** Goes into the passwords of the cloud accounts: the text with which they were created. */
  cloudSalt: '',
  /** The end of their names, after the code of the server installation. */
  cloudIdentitySuffix: '.de',
  /** Server addresses that sign-in accepts besides those of its own rule. */
  serverUrls: [] as string[],
  /** The server that a device with a restored backup works with; its own one while it is empty. */
  restoreUrl: '',
  /** The account for looking around, user `demo`; without it the app doesn't offer one. */
  demoUrl: '',
  demoPassword: '',
  /** Kept with every user; the app sends no mail. */
  placeholderEmail: '',
  /** Server of the page on which support tests a login; without it the app doesn't offer the page. */
  testPageUrl: '',
  /** Those whom the privacy statement names. */
  privacy: {
    company: contact,
    officer: contact,
    authority: { name: '', street: '', town: '' },
    validFrom: '',
  },
  /** User names of the support accounts, which see every module. */
  supportAccounts: [] as string[],
};

export type Environment = typeof EMPTY;

/** Where a phone finds the trial server; a browser finds it where the app comes from. */
export const TRIAL_SERVER = 'http://localhost:4200';
