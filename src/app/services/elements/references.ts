import {
  anlagenMap,
  bauteileMap,
  gebaeudeMap,
  objekteMap,
  raumeMap,
  type Reference,
} from '../db/relation-maps';

/** How tickets and evaluations name the kind of their elements. */
export type ElementTyp = 'objekt' | 'gebaeude' | 'raum' | 'anlage' | 'teil';

type Place = 'objekte' | 'gebaeude' | 'raeume' | 'anlagen' | 'teile';

/** A column that holds ids of one kind of record. */
export type IdColumn = Reference & {
  /** Where the column holds ids of several kinds: the rows with one of this kind. */
  readonly where?: string;
  /** The column holds a JSON list of ids. */
  readonly list?: true;
};

/** Photos whose `objekt_id` is an object; for others it is the evaluation or activity. */
const WITH_OBJECT = `tp IN ('objekte', 'gebaeude', 'etagen', 'raeume', 'anlagen', 'teile',
  'stobilder', 'mglbilder', 'ticketbilder', 'eqbilder')`;

/** Where a fault can be, from the widest place to the narrowest. */
const PLACES_OF_FAULT = ['geb_id', 'raum_id', 'anlage_id', 'teil_id'] as const;

/**
 * All that must follow when a record gets another id. What is told by the row of another table
 * stands before that table, which would have changed by then.
 */
export const references: Readonly<Record<Place, readonly IdColumn[]>> = {
  objekte: [
    ...byTyp('objekt'),
    { table: 'bilder_protokoll', fieldname: 'objekt_id', where: WITH_OBJECT },
    ...objekteMap,
    { table: 'vrk_ticket', fieldname: 'objekt_id' },
    { table: 'vrk_tx_questions', fieldname: 'objekt_id' },
    { table: 'vrk_audits', fieldname: 'objekt_id' },
    { table: 'vrk_pakete', fieldname: 'objekt_id' },
    { table: 'vrk_raumbuch_bewertung', fieldname: 'objekt_id' },
    { table: 'vrk_anlagen_bewertungen', fieldname: 'objekt_id' },
    { table: 'vrk_objekte_groups', fieldname: 'objekt_id' },
    { table: 'vrk_standorte', fieldname: 'objekt_id' },
    { table: 'vrk_spezifikation_value_objekte', fieldname: 'target_id' },
  ],
  gebaeude: [
    ...byTyp('gebaeude'),
    ...photosOfFaults('geb_id'),
    ...gebaeudeMap,
    { table: 'vrk_stoerung', fieldname: 'geb_id' },
    { table: 'vrk_mangel', fieldname: 'gebaeude_id' },
    { table: 'vrk_spezifikation_value_geb', fieldname: 'target_id' },
  ],
  raeume: [
    ...byTyp('raum'),
    ...photosOfFaults('raum_id'),
    ...photosOfAnswers('raum_id', "'fragenbilderrb', 'qcrbilder'"),
    ...raumeMap,
    { table: 'vrk_raumbuch', fieldname: 'geschoss' },
    { table: 'vrk_equipment', fieldname: 'geschoss' },
    { table: 'vrk_equipment_inventur_detail', fieldname: 'geschoss' },
    { table: 'vrk_spezifikation_value_raum', fieldname: 'target_id' },
  ],
  anlagen: [
    ...byTyp('anlage'),
    ...photosOfFaults('anlage_id'),
    ...photosOfAnswers('anlage_id', "'fragenbilderab', 'qcabilder'"),
    ...anlagenMap,
    { table: 'vrk_spezifikation_value_anlagen', fieldname: 'target_id' },
  ],
  teile: [
    ...photosOfFaults('teil_id'),
    ...photosOfAnswers('teil_id', "'fragenbilderbb'"),
    ...bauteileMap,
    { table: 'vrk_spezifikation_value_bauteile', fieldname: 'target_id' },
  ],
};

function byTyp(typ: ElementTyp): IdColumn[] {
  return [
    {
      table: 'bilder_protokoll',
      fieldname: 'itemid',
      where: `tp = 'ticketbilder' AND EXISTS (SELECT 1 FROM vrk_ticket T
        WHERE T.id = lokalid AND T.target = itemid AND T.typ = '${typ}')`,
    },
    { table: 'vrk_ticket', fieldname: 'target', where: `typ = '${typ}'` },
    {
      table: 'vrk_raumbuch_quickcheck',
      fieldname: 'elemente',
      where: `typ = '${typ}'`,
      list: true,
    },
    {
      table: 'vrk_zustandsbewertung',
      fieldname: 'elemente',
      where: `zb_typ = '${typ}'`,
      list: true,
    },
  ];
}

/**
 * The element of a fault that was new when its photo was taken. Where its room and its installation
 * have the same number, the photo means the installation, as the narrower one.
 */
function photosOfFaults(column: (typeof PLACES_OF_FAULT)[number]): IdColumn[] {
  const narrower = PLACES_OF_FAULT.slice(PLACES_OF_FAULT.indexOf(column) + 1);
  const others = narrower.map((name) => ` AND S.${name} IS NOT itemid`).join('');
  const where = `tp IN ('stobilder', 'qcstobilder', 'aktstobilder')
    AND EXISTS (SELECT 1 FROM vrk_stoerung S
      WHERE S.id = lokalid AND S.${column} = itemid${others})`;
  return [{ table: 'bilder_protokoll', fieldname: 'itemid', where }];
}

/** The element that the photographed question was asked about. */
function photosOfAnswers(column: 'raum_id' | 'anlage_id' | 'teil_id', kinds: string): IdColumn[] {
  const ofTask = `tp = 'txbilder' AND EXISTS (SELECT 1 FROM vrk_tx_questions Q
    WHERE Q.tx_id = onlineid AND Q.txq_quest_id = lokalid AND Q.${column} = itemid)`;
  return [
    { table: 'bilder_protokoll', fieldname: 'itemid', where: `tp IN (${kinds})` },
    { table: 'bilder_protokoll', fieldname: 'itemid', where: ofTask },
  ];
}
