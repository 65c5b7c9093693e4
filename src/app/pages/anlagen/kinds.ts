import { type Field, recordKind, REGISTER } from '../record/record-kind';

const years = () => [1900, new Date().getFullYear()] as const;

/** The fields of installations and components alike, by the columns where they differ. */
const plant = <Name extends string, Typ extends string>(name: Name, typ: Typ, kind: 'a' | 'b') =>
  [
    { column: name, label: 'ANLAGEN.name', input: 'text', suggest: `${kind}name`, fixed: true },
    {
      column: 'hersteller',
      label: 'ANLAGEN.manufacturer',
      input: 'text',
      suggest: `${kind}hersteller`,
    },
    { column: typ, label: 'ANLAGEN.type', input: 'text', suggest: `${kind}typ` },
    { column: 'anzahl', label: 'ANLAGEN.count', input: 'whole', least: 1 },
    { column: 'baujahr', label: 'ANLAGEN.year', input: 'whole', range: years },
  ] as const satisfies readonly Field[];

const LV_POSITION = { column: 'lvpos', label: 'ANLAGEN.lvposition', input: 'text' } as const;

export const ANLAGE = recordKind('anlagen', {
  ...REGISTER,
  activities: 'checkAnlagenAkt',
  nameBringsCategory: true,
  place: { objekt_id: 'objekt_id', geb_id: 'geb_id', raum_id: 'raum_id' },
  placeRequired: ['objekt_id'],
  categoryFields: 'spezanlagen',
  regis: true,
  fields: [
    ...plant('name', 'typ', 'a'),
    { column: 'jkosten', label: 'ANLAGEN.costs', input: 'decimal' },
    { column: 'bemerkung', label: 'ANLAGEN.remark', input: 'long' },
    { column: 'ks', label: 'ANLAGEN.costcentre', input: 'choice' },
    LV_POSITION,
    { column: 'aks', label: 'ANLAGEN.aks', input: 'read' },
    { column: 'gew_begin', label: 'ANLAGEN.gew_begin', input: 'read' },
    { column: 'gew_ende', label: 'ANLAGEN.gew_ende', input: 'read' },
  ],
  texts: {
    add: 'ANLAGEN.titel.addunit',
    edit: 'ANLAGEN.titel.editunit',
    addButton: 'ANLAGEN.titel.addunit',
    saveButton: 'ANLAGEN.saveunit',
    created: 'ANLAGEN.message2',
    updated: 'ANLAGEN.message4',
    inUse: 'ANLAGEN.message3',
    lockFailed: 'ANLAGEN.faillockunit',
  },
});

/** It stands in the building of its installation and goes up with it. */
export const BAUTEIL = recordKind('teile', {
  ...REGISTER,
  activities: 'checkAnlagenAkt',
  nameBringsCategory: true,
  owner: 'anlage_id',
  place: { raum_id: 'raum_id' },
  placeRequired: [],
  noPlace: 'ANLAGEN.likeunit',
  categoryFields: 'spez',
  regis: true,
  fields: [
    ...plant('bezeichnung', 'typ2', 'b'),
    { column: 'spez1', label: 'ANLAGEN.remark', suffix: ' 1', input: 'long' },
    { column: 'spez2', label: 'ANLAGEN.remark', suffix: ' 2', input: 'long' },
    { column: 'beschreibung', label: 'ANLAGEN.description', input: 'long' },
    LV_POSITION,
  ],
  texts: {
    add: 'ANLAGEN.titel.addcomp',
    edit: 'ANLAGEN.titel.editcomp',
    addButton: 'ANLAGEN.titel.addcomp',
    saveButton: 'ANLAGEN.savecomponent',
    created: 'ANLAGEN.message8',
    updated: 'ANLAGEN.message9',
    inUse: 'ANLAGEN.message3',
  },
});
