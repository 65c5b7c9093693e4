/*
 * Picks the settings that the app runs with: the text put in by the build, parsed as JSON, or else
 * values for trying it out. The choice is made once, when the module loads.
 */
import { EMPTY, type Environment, TRIAL_SERVER } from './settings';

/** The build puts in what the settings file holds, as one text: then the rest stays out of the app. */
declare const TARVO_SETTINGS: string | undefined;

/**
 * `typeof` gives 'undefined' for a name that nobody defined, where reading it directly would
 * throw.
 */
export const environment: Environment =
  typeof TARVO_SETTINGS === 'string' ? JSON.parse(TARVO_SETTINGS) : forTryingOut();

function forTryingOut(): Environment {
  const server = location.protocol === 'http:' ? location.origin : TRIAL_SERVER;
  // The spread comes first, so that what is named below wins over the empty defaults.
  return {
    ...EMPTY,
    serverUrls: [server, `${server}/demoapp`],
    demoUrl: `${server}/demoapp`,
    demoPassword: 'demodemo',
    placeholderEmail: 'app@example.org',
    testPageUrl: server,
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
      validFrom: '1. Januar 2027',
    },
  };
}
