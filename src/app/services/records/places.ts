import { recordColumns } from './record-columns';

/** What the device keeps for itself of every place. */
export const OWN = ['online_id', 'in_bearbeitung', 'bilder', 'bildernamen'] as const;
export type OwnColumn = 'id' | (typeof OWN)[number];

/** Places go up as whole rows, so that here stands only what comes down with the account. */
export const OBJECT = recordColumns('vrk_objekte', {
  onlyReceived:
    'id online_id adress_id name kurzname admin pdf_protection showwatermark module archiv sibling kv pos qc qs',
  neither: 'in_bearbeitung bilder bildernamen',
});

export const BUILDING = recordColumns('vrk_raumbuch_gebaeude', {
  onlyReceived: 'id online_id objekt_id bezeichnung',
  neither: 'bilder bildernamen',
});

export const ROOM = recordColumns('vrk_raumbuch', {
  onlyReceived:
    'id online_id objekt_id geschoss bezeichnung tech_id gebaeude kostenstelle archiviert barcode flaeche umfang',
  neither: 'ks in_bearbeitung bilder bildernamen',
});

export const INSTALLATION = recordColumns('vrk_anlagen', {
  onlyReceived:
    'id online_id objekt_id name tech_id raum_id geb_id bemerkung lvpos ks anzahl jkosten hersteller typ baujahr barcode archiviert aks gew_begin gew_ende regisfacid printed standardbezeichnung',
  neither: 'kostenstelle in_bearbeitung bilder bildernamen',
});

export const COMPONENT = recordColumns('vrk_anlagen_teile', {
  onlyReceived:
    'id online_id anlage_id raum_id typ bezeichnung tech_id spez1 spez2 beschreibung baujahr anzahl hersteller typ2 barcode lvpos regisfacid printed standardbezeichnung',
  neither: 'bilder bildernamen',
});

/** A place that is fetched by itself brings less. The rest stays as it is here. */
export const FETCHED = {
  room: recordColumns('vrk_raumbuch', {
    onlyReceived:
      'id online_id objekt_id bezeichnung tech_id geschoss gebaeude archiviert barcode flaeche umfang',
    neither: 'kostenstelle ks in_bearbeitung bilder bildernamen',
  }),
  installation: recordColumns('vrk_anlagen', {
    onlyReceived:
      'id online_id objekt_id name tech_id raum_id geb_id bemerkung lvpos ks anzahl jkosten hersteller typ baujahr barcode aks gew_begin gew_ende regisfacid printed',
    neither: 'kostenstelle archiviert standardbezeichnung in_bearbeitung bilder bildernamen',
  }),
  component: recordColumns('vrk_anlagen_teile', {
    onlyReceived:
      'id online_id anlage_id raum_id typ bezeichnung tech_id spez1 spez2 beschreibung baujahr anzahl hersteller typ2 lvpos barcode regisfacid printed',
    neither: 'standardbezeichnung bilder bildernamen',
  }),
};
