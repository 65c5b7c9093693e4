import { recordColumns } from './record-columns';

export const EQUIPMENT = recordColumns('vrk_equipment', {
  written:
    'barcode rfid zustaendiger anzahl bezeichnung hersteller anmerkung erstellt_von erstellt_am zeitstempel objekt_id gebaeude_id geschoss raum_id',
  sent: 'id barcode rfid zustaendiger anzahl bezeichnung hersteller anmerkung objektlos objekt_id gebaeude_id raum_id online_id bildernamen',
  onlySent: 'bildernamen',
  onlyReceived: 'bezeichnung2 erstellt_von erstellt_am zeitstempel bearbeitet_von geschoss',
  neither: 'bilder in_bearbeitung online',
});

export const METER = recordColumns('vrk_energie', {
  written:
    'barcode e_datensammler e_bezeichnung e_faktor adress_id objekt_id geb_id raum_id anlage_id tech_id tech_id2',
  sent: 'id barcode e_datensammler e_bezeichnung e_faktor tech_id tech_id2 objekt_id geb_id raum_id anlage_id online_id e_datumerstellt e_usererstellt adress_id verbrauch',
  neither: 'bezeichnung2 in_bearbeitung online',
});

export const INVENTORY = recordColumns('vrk_equipment_inventur', {
  sent: 'id bezeichnung objekt_id ultimatum_ist online_id ok nok',
  neither: 'in_bearbeitung',
});

export const INVENTORY_RESULT = recordColumns('vrk_equipment_inventur_detail', {
  sent: 'id inventur_id objekt_id gebaeude_id geschoss raum_id equipment_id vorhanden bemerkung online_inventur_id',
  onlySent: 'id',
  neither: 'ts bearbeiter',
});
