/*
 * Fills users, groups, companies and cost centres, the records that other tables point to by
 * number. Those numbers follow the order of the lists, so new entries belong at the end. The
 * module list and the cost centres are also used directly when objects and rooms are made.
 */
import type { NewRow } from '../../src/app/services/db/schema.ts';
import { MODULE_GROUPS } from '../../src/app/services/modules/catalogue.ts';
import type { Store } from '../store.ts';

/** Every module of the app; users and objects name theirs in such a list. */
export const MODULES = MODULE_GROUPS.flatMap((group) => group.module.map(({ id }) => id)).join();

/** First name, surname, role; the first two can sign in. */
const USERS = [
  ['Martina', 'Krause', 1],
  ['Zugang', 'Demo', 2],
  ['Jonas', 'Albrecht', 2],
  ['Aylin', 'Demir', 4],
  ['Peter', 'Hoffmann', 3],
  ['Sabine', 'Lorenz', 1],
  ['Tomasz', 'Nowak', 3],
  ['Katrin', 'Voß', 3],
] as const;

/** Company and what it does; an entry described by ", " is a private person and offered nowhere. */
const COMPANIES = [
  ['Aufzugsdienst Hellweg GmbH', 'Aufzüge'],
  ['Brandschutz Kessler', 'Feuerlöscher, Brandmeldeanlagen'],
  ['Elektro Petersen & Sohn', 'Elektroarbeiten'],
  ['Gebäudereinigung Morgenstern', 'Unterhalts- und Glasreinigung'],
  ['Haustechnik Brandl GmbH', 'Heizung, Lüftung, Sanitär'],
  ['Schlosserei Wiegand', 'Türen, Tore, Geländer'],
  ['Stadtwerke Wernstadt', 'Strom, Gas, Wasser, Wärme'],
  ["Tischlerei O'Brien", 'Möbel, Fenster'],
  ['Privat', ', '],
] as const;

/**
 * Objects choose one by its position counted from 1, so 2 stands for '2110 Schulen'.
 */
export const COST_CENTRES = [
  '1110 Verwaltung',
  '2110 Schulen',
  '3650 Kindertagesstätten',
  '4240 Sportstätten',
  '5730 Allgemeine Einrichtungen',
];

/**
 * Objects draw their company from 1 to one less than this, which leaves out the last entry.
 * 'Privat' therefore has to stay last.
 */
export const COMPANY_COUNT = COMPANIES.length;

/**
 * The templates must have been added before, as their ids go into each user's row as a list joined
 * by commas.
 */
export function addPeople(store: Store, quickCheckTemplates: readonly number[]): void {
  store.insertAll(
    'vrk_user',
    USERS.map(([vorname, name, status]): NewRow<'vrk_user'> => ({
      vorname,
      name,
      status,
      module: MODULES,
      qctemplates: quickCheckTemplates.join(),
    })),
  );
  // The groups get the users 3, 4 and 5 in turn.
  store.insertAll(
    'vrk_groups',
    ['Technik', 'Reinigung', 'Verwaltung'].map((bezeichnung, index) => ({
      bezeichnung,
      ref: 0,
      user_id: index + 3,
      typ: 'user',
      user_module: '',
      email: `${bezeichnung.toLowerCase()}@wernstadt.example`,
      rechte_allgemein: '',
    })),
  );
  store.insertAll(
    'vrk_adressen',
    COMPANIES.map(([firma, besch]) => ({ firma, besch })),
  );
  store.insertAll(
    'vrk_kostenstellen',
    COST_CENTRES.map((bezeichnung) => ({ bezeichnung })),
  );
}
