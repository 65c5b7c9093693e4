interface ModuleEntry<Link = string> {
  /** The word that server, user row, object rows and pages use for the module. */
  id: string;
  /** Key of the label. */
  name: string;
  /** Route of the module's list page. */
  link: Link;
}

export interface ModuleGroup<Link = string> {
  id: string;
  /** Key of the title. */
  name: string;
  icon: string;
  module: readonly ModuleEntry<Link>[];
}

function group<const Link extends string>(
  number: number,
  icon: string,
  entries: [id: string, text: string, link: Link][],
): ModuleGroup<Link> {
  const texts = `SERVICES.modules.menu${number}`;
  return {
    id: `module${number}`,
    name: `${texts}.title`,
    icon: `assets/imgs/${icon}.png`,
    module: entries.map(([id, text, link]) => ({ id, name: `${texts}.${text}`, link })),
  };
}

const GROUPS = [
  group(1, 'raumgeb', [
    ['energie', 'energy', 'EnListePage'],
    ['lagerverwaltung', 'equipment', 'EqListePage'],
    ['schluesselapp', 'schluessel', 'ScListePage'],
    ['inventurapp', 'inventory', 'IListePage'],
    ['zustandsbewertung', 'status', 'ZbListePage'],
    ['anlagenapp', 'units', 'AnListePage'],
    ['raeumeapp', 'rooms', 'RListePage'],
  ]),
  group(2, 'mangelstoerung', [
    ['anl-stoerung', 'malfunctions', 'MstStoPage'],
    ['mangel', 'defects', 'MstMglPage'],
    ['ticket', 'ticket', 'MstTicketPage'],
  ]),
  group(3, 'arbeitsablaeufe', [['aktivitaeten', 'activities', 'AktListePage']]),
  group(4, 'qualitaet', [
    ['servicecheck', 'qs', 'QsListePage'],
    ['quickcheck', 'check', 'QcListePage'],
    ['massnahmen', 'measures', 'MnListePage'],
  ]),
  group(5, 'datenaufnahme', [
    ['da_objekte', 'objects', 'DaObjektePage'],
    ['da_gebaeude', 'buildings', 'DaGebaeudePage'],
    ['da_anlagen', 'units', 'DaAnlagenPage'],
    ['da_raume', 'rooms', 'DaRaumePage'],
  ]),
];

export type ModuleLink = (typeof GROUPS)[number]['module'][number]['link'];

/** All modules of the app, in the order in which menus list them. */
export const MODULE_GROUPS: readonly ModuleGroup<ModuleLink>[] = GROUPS;
