import { type List, asText, list } from './lists.ts';

/** Records that a device takes out one by one. */
export interface Kind {
  /** What a search tells of each. */
  readonly found: List;
  readonly deadline: string;
  /** Who has to do it, where a search can ask for that. */
  readonly person?: string;
  /** The status in which nobody has to do anything any more. */
  readonly done: number;
  readonly records: List;
  readonly values: List;
  /** How devices call their photos, at the end. */
  readonly photos: string;
  /** What a device can't change: it never got it, or sends 0 for records that it took from here. */
  readonly kept: readonly string[];
}

const OBJECT_NAME = '(SELECT kurzname FROM vrk_objekte O WHERE O.id = objekt_id)';

/** Faults, defects and tickets, by the name that calls and locks give them. */
export const KINDS: Readonly<Record<string, Kind>> = {
  sto: {
    found: list(
      'vrk_stoerung',
      [
        'id',
        'nr',
        'beschreibung',
        'datum',
        'objekt_id',
        'anlage_id',
        'teil_id',
        'raum_id',
        'geb_id',
        'st_prioritaet',
        'status',
      ],
      { objekt: OBJECT_NAME },
    ),
    deadline: 'datum',
    person: 'bearbeiter',
    done: 2,
    records: list(
      'vrk_stoerung',
      [
        'nr',
        'anlage_id',
        'teil_id',
        'raum_id',
        'objekt_id',
        'bearbeiter',
        'beschreibung',
        'datum',
        'cdate',
        'st_massnahme',
        'st_melder',
        'st_auftraggeber',
        'st_erfasser',
        'st_prioritaet',
        'st_mangel',
        'st_anmerkung',
        'status',
        'create_time',
        'create_user',
        'edit_time',
        'edit_user',
        'kat',
        'adress_id',
        'st_melder2',
        'st_melder2_id',
        'ref_id',
        'bilderliste',
      ],
      {
        online_id: 'id',
        gebaeude_id: 'geb_id',
        // no device sends it
        katmain: 'coalesce((SELECT C.ref FROM vrk_categories C WHERE C.id = kat), 0)',
      },
    ),
    values: list('vrk_stoerungen_spez', ['spez_id', 'value'], { stoerung_id: 'target_id' }),
    photos: 'stobilder',
    kept: ['akt_id', 'quest_id'],
  },
  mgl: {
    found: list('vrk_mangel', ['id', 'datum', 'objekt_id', 'gebaeude_id', 'raum_id', 'anlage_id'], {
      beschreibung: 'bezeichnung',
      objekt: OBJECT_NAME,
      ...asText('teil_id', 'status'),
    }),
    deadline: 'datum',
    done: 3,
    records: list(
      'vrk_mangel',
      [
        'objekt_id',
        'gebaeude_id',
        'raum_id',
        'anlage_id',
        'teil_id',
        'ersteller_id',
        'tech_id',
        'tech_name',
        'status',
        'ihtermin',
        'mangeltech_id',
        'mangeltyp',
        'zb_id',
        'qs_id',
        'qc_id',
        'bezeichnung',
        'bemerkung_nf1',
        'bemerkung_nf2',
        'datum_ma',
        'datum',
        'anmerkung',
        'begruendung',
        'eskuser3',
        'eskuser4',
        'bilderliste',
      ],
      { online_id: 'id', ...asText('adress_id', 'mangel_prio', 'eskuser1', 'eskuser2') },
    ),
    values: list('vrk_mangel_spez', ['value'], {
      mangel_id: 'CAST(target_id AS TEXT)',
      spez: 'spez_id',
    }),
    photos: 'mglbilder',
    kept: ['zb_id', 'qs_id', 'qc_id', 'akt_id', 'create'],
  },
  ticket: {
    found: list('vrk_ticket', ['beschreibung', 'frist', 'typ', 'target', 'status'], {
      objekt: OBJECT_NAME,
      ...asText('id', 'ticket_prio'),
    }),
    deadline: 'frist',
    person: 'zustaendigkeit',
    done: 2,
    records: list(
      'vrk_ticket',
      [
        'typ',
        'target',
        'objekt_id',
        'art',
        'beschreibung',
        'frist',
        'status',
        'ticket_source',
        'melder_name',
        'melder_telefon',
        'melder_email',
        'ersteller',
        'bilderliste',
      ],
      {
        online_id: 'CAST(id AS TEXT)',
        ...asText('zustaendigkeit', 'ticket_prio', 'kat_id'),
      },
    ),
    values: list('vrk_spezifikation_value_ticket', ['target_id', 'spez_id', 'value']),
    photos: 'ticketbilder',
    kept: ['ersteller'],
  },
};
