import { ANLAGE, BAUTEIL } from '../../anlagen/kinds';
import { RAUM } from '../../raeume/kinds';
import type { Field, Manner, RecordKind } from '../../record/record-kind';

/**
 * Objects that are out for data collection go up as a whole, with all that lies in them: until then
 * everything in them can still be changed.
 */
const COLLECTION: Manner = {
  farbe: 'da',
  marks: 'atRest',
  settles: false,
  links: ['defects'],
  makesPlaces: true,
};

const BUTTONS = { addButton: 'GENERAL.BUTTONS.add', saveButton: 'GENERAL.BUTTONS.save' };

export const DA_RAUM: RecordKind = {
  ...RAUM,
  ...COLLECTION,
  activities: undefined,
  // the building is that of the floor
  place: { objekt_id: 'objekt_id', etage_id: 'geschoss' },
  placeGiven: ['objekt_id', 'geb_id', 'etage_id'],
  placeRequired: ['etage_id'],
  usedFloors: false,
  remembered: { raumKat3: 'tech_id' },
  texts: { ...RAUM.texts, saveButton: BUTTONS.saveButton, lockFailed: undefined },
};

/** A room that is made for an installation or component: its floor can be missing too. */
export const DA_RAUM_FOR: RecordKind = { ...DA_RAUM, placeGiven: ['objekt_id', 'geb_id'] };

const DESIGNATION: Field = {
  column: 'standardbezeichnung',
  label: 'ANLAGEN.standarddenomination',
  title: 'ANLAGEN.standarddenominations',
  none: 'GENERAL.GENERAL.none',
  input: 'choice',
  ofCategory: true,
};

/** What installations and components alike have here, and the registers' descriptions have not. */
const plant = (kind: RecordKind) =>
  ({
    ...kind,
    ...COLLECTION,
    activities: undefined,
    codeHolds: { ovra: 'A' },
    placeGiven: ['objekt_id', 'geb_id'],
    noPlace: undefined,
    fields: [DESIGNATION, ...kind.fields.filter(({ column }) => column !== 'ks')],
  }) satisfies RecordKind;

export const DA_ANLAGE: RecordKind = {
  ...plant(ANLAGE),
  remembered: { technikKat3: 'tech_id', lastraum: 'raum_id' },
  texts: { ...ANLAGE.texts, ...BUTTONS, add: 'ANLAGEN.addunit', lockFailed: undefined },
};

export const DA_BAUTEIL: RecordKind = {
  ...plant(BAUTEIL),
  texts: { ...BAUTEIL.texts, ...BUTTONS, add: 'ANLAGEN.addcomponent' },
};
