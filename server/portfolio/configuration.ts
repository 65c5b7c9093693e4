/*
 * Fills the table of settings with one row for each key. Lists for the forms are kept as JSON
 * text, and category ids are taken from the trees and not written out, so they follow changes
 * there. The templates for service checks and the questionnaire are read through `questions.ts`.
 */
import type { Store } from '../store.ts';
import { INSTALLATION } from '../accounts.ts';
import { ROOTS, categoryNamed, childrenOf, leavesOf } from './categories.ts';
import { selection, templatesOf } from './questions.ts';
import { GRADES } from './scales.ts';

/** Lists for the choices of the forms: ids from 0, or from `first`. */
const choices = (names: readonly string[], first = 0) =>
  JSON.stringify(names.map((name, index) => ({ id: index + first, name })));

/**
 * Only the second level is offered, with its ids from the tree: for tickets the list begins with
 * id 601, 'Hausmeister'.
 */
const offered = (root: number) =>
  JSON.stringify(childrenOf(root).map(({ id, name }) => ({ id, name })));

/** What the account's administrators set for the app; duties are off, so that everything is quick to try. */
export function addConfiguration(store: Store, objects: readonly number[]): void {
  const questionnaire = selection(ROOTS.survey);
  // The first group and its first leaf become the defaults for new faults: Heizung with id 401 and
  // 'Raum zu kalt' with 40101. Both must exist, as the `!` below takes them for granted. The full
  // list names the groups first, then the leaves.
  const faults = childrenOf(ROOTS.faults);
  // Some entries depend on each other. The `id` in `qsartdatadetail` points to the choices of
  // `qsartdata`, which therefore count from 1: 1 is Reinigung, 2 is Technik. Status lists count
  // from 0, and records store these numbers, so new states belong at the end. In
  // `arTicketBearbeiter` the objects alternate between two people, beginning with id 4.
  const values: Readonly<Record<string, string | number>> = {
    servername: 'Stadt Wernstadt',
    sco: INSTALLATION,
    rechte: '',
    systemuserfid: 1,

    techstruktur_din276_id: ROOTS.plant,
    techstruktur_din277_id: ROOTS.rooms,
    techstruktur_energie: ROOTS.meters,
    techstruktur_stoerungen: [...faults, ...leavesOf(ROOTS.faults)].map(({ id }) => id).join(),
    techstruktur_stoerungen_standardmain: faults[0]!.id,
    techstruktur_stoerungen_standard: childrenOf(faults[0]!.id)[0]!.id,
    techstruktur_mangel: ROOTS.defects,
    techstruktur_mangelgw: categoryNamed(ROOTS.defects, 'Gewährleistung').id,
    techstruktur_mangelih: categoryNamed(ROOTS.defects, 'Instandhaltung').id,
    techstruktur_mangelzb: categoryNamed(ROOTS.defects, 'Zustand').id,

    regisaktiv: 1,
    standardbez: 1,
    anlagenmaxanzahl_images: 4,
    bilderoptionen: 0,
    gb_building_images: 4,
    rb_building_images: 4,

    arStoStatus: choices(['offen', 'in Arbeit', 'erledigt']),
    // people of the user list, by their ids there
    arStoMelder: JSON.stringify([
      { id: 5, name: 'Hoffmann, Peter' },
      { id: 8, name: 'Voß, Katrin' },
    ]),
    stoerung_bilderzahl: 4,
    stostandardobjekt: 1,
    stoobjektausblenden: 0,

    arMangelStatus: choices(['offen', 'angezeigt', 'in Arbeit', 'behoben', 'abgelehnt']),
    mangelkats: offered(ROOTS.defects),
    mangel_bilderzahl: 4,
    mangel_maxBea: 2,
    gew_raid: 14,
    appfotoverpflichtung: 0,

    arTicketStatus: choices(['offen', 'in Arbeit', 'erledigt']),
    ticketkats: offered(ROOTS.tickets),
    arTicketBearbeiter: JSON.stringify(
      objects.map((objekt_id, index) =>
        index % 2
          ? { id: 3, name: 'Albrecht, Jonas', objekt_id }
          : { id: 4, name: 'Demir, Aylin', objekt_id },
      ),
    ),
    ticket_bilderzahl: 4,

    mn_maxBea: 3,
    mn_maxPic: 4,
    linkmassnahmenanzeigen: 1,

    unterschrieffverpflichten: 0,
    checkappbarcode: 0,
    lager_edit: 1,

    bewertungohnenull: 1,
    vh: choices(['Gebäudereinigung Morgenstern', 'Haustechnik Brandl GmbH'], 1),
    qc_fehler: 1,
    qstemplates: templatesOf('servicecheck').join(),
    qsartdata: choices(['Reinigung', 'Technik'], 1),
    qsartdatadetail: JSON.stringify([
      { id: 1, subid: 1, name: 'Unterhaltsreinigung' },
      { id: 1, subid: 2, name: 'Glasreinigung' },
      { id: 2, subid: 3, name: 'Wartung' },
    ]),
    showservicecheckart: 1,
    qs_bonusmalus: 1,
    qsunterschrieffverpflichten: 0,
    qsfotobemerkungverpflichten: 0,
    servicecheck_dubletten: 0,
    fragenkatalogvariant: GRADES,
    cat_lastfk: questionnaire.data,
    quest_lastfk: questionnaire.quest_first,
  };
  // Numbers are turned into text here, so a switch set to 1 is stored as '1'.
  store.insertAll(
    'vrk_config',
    Object.entries(values).map(([key, value]) => ({ key, value: String(value) })),
  );
}
