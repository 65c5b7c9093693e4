import { recordKind, REGISTER } from '../record/record-kind';

export const RAUM = recordKind('raeume', {
  ...REGISTER,
  activities: 'checkRaeumeAkt',
  nameBringsCategory: false,
  place: { objekt_id: 'objekt_id', geb_id: 'gebaeude', etage_id: 'geschoss' },
  placeRequired: ['objekt_id', 'geb_id', 'etage_id'],
  usedFloors: true,
  categoryFields: 'spezraeume',
  regis: false,
  fields: [
    { column: 'bezeichnung', label: 'RAEUME.name', input: 'text', suggest: 'rname' },
    { column: 'flaeche', label: 'RAEUME.area', input: 'decimal' },
    { column: 'umfang', label: 'RAEUME.perimeter', input: 'decimal' },
  ],
  texts: {
    add: 'RAEUME.add',
    edit: 'RAEUME.edit',
    addButton: 'RAEUME.add',
    saveButton: 'RAEUME.save',
    created: 'RAEUME.message3',
    updated: 'RAEUME.message2',
    inUse: 'RAEUME.message1',
    lockFailed: 'RAEUME.faillockroom',
  },
});
