interface Contact {
  name: string;
  street: string;
  town: string;
  phone: string;
  email: string;
}

export interface Environment {
  production: boolean;
  /** The cloud project for push messages and cloud sign-in; both stay off while it is empty. */
  firebaseConfig: {
    apiKey: string;
    authDomain: string;
    databaseURL: string;
    projectId: string;
    storageBucket: string;
    messagingSenderId: string;
    appId: string;
  };
  /** Goes into the passwords of the cloud accounts: the text with which they were created. */
  cloudSalt: string;
  /** The end of their names, after the code of the server installation. */
  cloudIdentitySuffix: string;
  /** Server addresses that sign-in accepts besides those of its own rule. */
  serverUrls: string[];
  /** The server that a device with a restored backup works with; its own one while it is empty. */
  restoreUrl: string;
  /** The account for looking around, user `demo`. */
  demoUrl: string;
  demoPassword: string;
  /** Kept with every user; the app sends no mail. */
  placeholderEmail: string;
  /** Server of the page on which support tests a login; without it the app doesn't offer the page. */
  testPageUrl: string;
  /** Those whom the privacy statement names. */
  privacy: {
    company: Contact;
    officer: Contact;
    authority: Pick<Contact, 'name' | 'street' | 'town'>;
    validFrom: string;
  };
  /** User names of the support accounts, which see every module. */
  supportAccounts: string[];
}

/**
 * A build of your own gives its values on the command line, with no change to this file:
 * `ng build --define "TARVO_SETTINGS=$(cat settings.json)"`
 */
declare const TARVO_SETTINGS: Partial<Environment> | undefined;

/** `npm start` serves the app and the trial server from one address. */
const trialServer = location.protocol === 'http:' ? location.origin : 'http://localhost:4200';

export const environment: Environment = {
  production: false,
  firebaseConfig: {
    apiKey: '',
    authDomain: '',
    databaseURL: '',
    projectId: '',
    storageBucket: '',
    messagingSenderId: '',
    appId: '',
  },
  cloudSalt: '',
  cloudIdentitySuffix: '.de',
  serverUrls: [trialServer, `${trialServer}/demoapp`],
  restoreUrl: '',
  demoUrl: `${trialServer}/demoapp`,
  demoPassword: 'demodemo',
  placeholderEmail: 'app@example.org',
  testPageUrl: trialServer,
  privacy: {
    company: {
      name: 'Muster GmbH',
      street: 'Musterstraße 1',
      town: '12345 Musterstadt',
      phone: '030 23125 000',
      email: 'info@example.org',
    },
    officer: {
      name: 'Erika Mustermann',
      street: 'Musterstraße 1',
      town: '12345 Musterstadt',
      phone: '030 23125 001',
      email: 'datenschutz@example.org',
    },
    authority: {
      name: 'Landesbeauftragte für den Datenschutz',
      street: 'Musterplatz 2',
      town: '12345 Musterstadt',
    },
    validFrom: '1. Januar 2026',
  },
  supportAccounts: ['', ''],
  ...(typeof TARVO_SETTINGS === 'undefined' ? {} : TARVO_SETTINGS),
};
