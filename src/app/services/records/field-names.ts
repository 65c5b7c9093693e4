import type { ColumnName } from '../db/schema';
import { type ModuleKind, type PlaceKind, PLACES } from '../elements/kinds';
import type { DEFECT, FAULT, MEASURE, TICKET } from './defects';
import type { EQUIPMENT, METER } from './equipment';
import type { OwnColumn } from './places';

/** What a field is called in the form of its record. */
export interface FieldName {
  /** Key of the name, and what stands after it. */
  readonly label: string;
  readonly suffix?: string;
  /** It holds an id or a code, which says nothing to users. */
  readonly choice?: true;
  /** The kind of place that has this id. */
  readonly place?: PlaceKind;
  /** Forms write it with the decimal sign of the language. */
  readonly decimal?: true;
}

const typed = (label: string, suffix = ''): FieldName => ({ label, suffix });
const choice = (label: string, suffix = ''): FieldName => ({ label, suffix, choice: true });
const decimal = (label: string): FieldName => ({ label, decimal: true });
const at = (place: PlaceKind, label: string = PLACES[place].label): FieldName => ({
  ...choice(label),
  place,
});
const ARCHIVED = choice('GENERAL.ALERTS.upload.archived');
/** No form has it, but it goes up with the record. */
const OTHER = choice('GENERAL.ALERTS.upload.otherfields');

const WHERE = {
  objekt_id: at('objekte'),
  gebaeude_id: at('gebaeude'),
  geb_id: at('gebaeude'),
  raum_id: at('raeume'),
  anlage_id: at('anlagen'),
  teil_id: at('teile'),
} as const;
const { objekt_id, gebaeude_id, geb_id, raum_id, anlage_id, teil_id } = WHERE;

const CODE = typed('GENERAL.GENERAL.barcode');
const CATEGORY = choice('GENERAL.GENERAL.category');
const COMPANY = choice('GENERAL.FM.company');
const PRIORITY = choice('GENERAL.GENERAL.priority');
const RESPONSIBLE = 'GENERAL.GENERAL.responsible';
const STATUS = choice('GENERAL.GENERAL.status');

/** What installations and components have alike. */
const PLANT = {
  anzahl: typed('ANLAGEN.count'),
  barcode: CODE,
  baujahr: typed('ANLAGEN.year'),
  hersteller: typed('ANLAGEN.manufacturer'),
  lvpos: typed('ANLAGEN.lvposition'),
  printed: OTHER,
  raum_id,
  regisfacid: choice('GENERAL.GENERAL.regiscat'),
  standardbezeichnung: choice('ANLAGEN.standarddenomination'),
  tech_id: CATEGORY,
} as const;

/** Places go up as whole rows. */
type Sent = {
  readonly [K in PlaceKind]: Record<
    Exclude<ColumnName<(typeof PLACES)[K]['table']>, OwnColumn>,
    FieldName
  >;
};

type Changeable<Columns extends { readonly changeable: readonly string[] }> = Record<
  Columns['changeable'][number],
  /** Nothing where nobody enters it, or where it says the same as another one. */
  FieldName | null
>;

interface Recorded extends Record<ModuleKind, object> {
  readonly stoerungen: Changeable<typeof FAULT>;
  readonly mangel: Changeable<typeof DEFECT>;
  readonly ticket: Changeable<typeof TICKET>;
  readonly massnahmen: Changeable<typeof MEASURE>;
  readonly equipment: Changeable<typeof EQUIPMENT>;
  readonly energie: Changeable<typeof METER>;
}

/** By column. A new one doesn't compile until it has a name. */
export const FIELD_NAMES: Sent & Recorded = {
  objekte: {
    adress_id: OTHER,
    admin: OTHER,
    archiv: ARCHIVED,
    kurzname: typed('GENERAL.GENERAL.name'),
    kv: OTHER,
    module: OTHER,
    name: typed('GENERAL.GENERAL.name'),
    pdf_protection: OTHER,
    pos: OTHER,
    qc: OTHER,
    qs: OTHER,
    showwatermark: OTHER,
    sibling: OTHER,
  },
  gebaeude: { objekt_id, bezeichnung: typed('GENERAL.GENERAL.name') },
  raeume: {
    objekt_id,
    archiviert: ARCHIVED,
    barcode: CODE,
    bezeichnung: typed('RAEUME.name'),
    flaeche: decimal('RAEUME.area'),
    gebaeude: at('gebaeude'),
    geschoss: at('raeume', 'GENERAL.FM.floor'),
    kostenstelle: typed('ANLAGEN.costcentre'),
    ks: choice('ANLAGEN.costcentre'),
    tech_id: CATEGORY,
    umfang: decimal('RAEUME.perimeter'),
  },
  anlagen: {
    ...PLANT,
    objekt_id,
    geb_id,
    aks: typed('ANLAGEN.aks'),
    archiviert: ARCHIVED,
    bemerkung: typed('ANLAGEN.remark'),
    gew_begin: typed('ANLAGEN.gew_begin'),
    gew_ende: typed('ANLAGEN.gew_ende'),
    jkosten: decimal('ANLAGEN.costs'),
    kostenstelle: typed('ANLAGEN.costcentre'),
    ks: choice('ANLAGEN.costcentre'),
    name: typed('ANLAGEN.name'),
    typ: typed('ANLAGEN.type'),
  },
  teile: {
    ...PLANT,
    anlage_id,
    beschreibung: typed('ANLAGEN.description'),
    bezeichnung: typed('ANLAGEN.name'),
    spez1: typed('ANLAGEN.remark', ' 1'),
    spez2: typed('ANLAGEN.remark', ' 2'),
    typ: OTHER,
    typ2: typed('ANLAGEN.type'),
  },
  stoerungen: {
    objekt_id,
    geb_id,
    raum_id,
    anlage_id,
    teil_id,
    adress_id: COMPANY,
    bearbeiter: choice(RESPONSIBLE),
    beschreibung: typed('STO.EDIT.description'),
    cdate: typed('STO.EDIT.creationdate'),
    create_time: null,
    create_user: null,
    datum: typed('STO.deadline'),
    edit_time: null,
    edit_user: null,
    kat: CATEGORY,
    st_anmerkung: typed('STO.EDIT.remark'),
    st_erfasser: null,
    st_melder: null,
    st_melder2: typed('STO.EDIT.notifier'),
    st_melder2_id: null,
    st_prioritaet: PRIORITY,
    status: STATUS,
  },
  mangel: {
    objekt_id,
    gebaeude_id,
    raum_id,
    anlage_id,
    teil_id,
    adress_id: COMPANY,
    anmerkung: typed('MANGEL.EDIT.remark'),
    begruendung: typed('MANGEL.EDIT.reason'),
    bemerkung_nf1: typed('MANGEL.EDIT.remarksdeadline'),
    bemerkung_nf2: typed('MANGEL.EDIT.remarksnotes'),
    bezeichnung: typed('MANGEL.EDIT.description'),
    datum: typed('MANGEL.deadline'),
    datum_ma: typed('MANGEL.EDIT.creationdate'),
    eskuser1: choice('MANGEL.EDIT.responsible', ' 1'),
    eskuser2: choice('MANGEL.EDIT.responsible', ' 2'),
    eskuser3: choice('MANGEL.EDIT.responsible', ' 3'),
    eskuser4: choice('MANGEL.EDIT.responsible', ' 4'),
    mangel_prio: PRIORITY,
    mangeltech_id: choice('MANGEL.typen'),
    mangeltyp: choice('MANGEL.typen'),
    status: STATUS,
  },
  ticket: {
    objekt_id,
    beschreibung: typed('TICKET.EDIT.description'),
    frist: typed('TICKET.deadline'),
    kat_id: CATEGORY,
    status: STATUS,
    target: choice('TICKET.type'),
    ticket_prio: PRIORITY,
    typ: choice('TICKET.type'),
    zustaendigkeit: choice(RESPONSIBLE),
  },
  massnahmen: {
    objekt_id,
    gebaeude_id,
    raum_id,
    anlage_id,
    teil_id,
    adress_id: COMPANY,
    auftraggeber: choice('MN.EDIT.responsible', ' 1'),
    bearbeiter3: OTHER,
    beauftragter: choice('MN.EDIT.responsible', ' 2'),
    beauftragter2: choice('MN.EDIT.responsible', ' 3'),
    beauftragter3: choice('MN.EDIT.responsible', ' 4'),
    beauftragter4: choice('MN.EDIT.responsible', ' 5'),
    beschreibung: typed('MN.EDIT.description'),
    bewertung_id: OTHER,
    done: choice('MN.EDIT.done'),
    done_by: OTHER,
    done_by_datum: typed('MN.EDIT.carriedout'),
    erledigt: STATUS,
    erledigt2: STATUS,
    infoan: choice('MN.EDIT.infoto'),
    kosten: decimal('MN.EDIT.cost'),
    mn_art: OTHER,
    nkt1: typed('MN.EDIT.followup', ' 1'),
    nkt2: typed('MN.EDIT.followup', ' 2'),
    prio: PRIORITY,
    quest_id: OTHER,
    ref: choice('MN.EDIT.standardmeasure'),
    stufe: OTHER,
    stufe_dup: OTHER,
    ultimatum: typed('MN.deadline'),
  },
  equipment: {
    objekt_id,
    gebaeude_id,
    raum_id,
    anmerkung: typed('EQUIPMENT.annotation'),
    anzahl: typed('EQUIPMENT.count'),
    barcode: CODE,
    bezeichnung: typed('EQUIPMENT.designation'),
    hersteller: typed('EQUIPMENT.manufacturer'),
    rfid: typed('GENERAL.GENERAL.rfid'),
    zustaendiger: choice('EQUIPMENT.admin'),
  },
  energie: {
    objekt_id,
    geb_id,
    raum_id,
    anlage_id,
    adress_id: choice('ENERGIE.tenant'),
    barcode: CODE,
    e_bezeichnung: typed('ENERGIE.designation'),
    e_datensammler: typed('ENERGIE.number'),
    e_faktor: decimal('ENERGIE.factor'),
    tech_id: choice('ENERGIE.medium'),
    tech_id2: choice('ENERGIE.energysource'),
  },
};
