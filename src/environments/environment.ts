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
  /** Server addresses that sign-in accepts besides those of its own rule. */
  serverUrls: string[];
  /** User names of the support accounts, which see every module. */
  supportAccounts: string[];
}

/**
 * A build of your own gives its values on the command line, with no change to this file:
 * `ng build --define "TARVO_SETTINGS=$(cat settings.json)"`
 */
declare const TARVO_SETTINGS: Partial<Environment> | undefined;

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
  serverUrls: ['http://localhost:4200', 'http://localhost:4200/demoapp'],
  supportAccounts: ['', ''],
  ...(typeof TARVO_SETTINGS === 'undefined' ? {} : TARVO_SETTINGS),
};
