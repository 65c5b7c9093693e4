/**
 * Describes which installations can stand for a technical category, what they are made of and
 * where they belong. The table below is looked up by the three digits at the front of a category's
 * name, so '461 Aufzugsanlagen' leads to lifts with door drives in a stairwell. A code without an
 * entry yields undefined. The kind of room is spelled exactly as in the lists from which the rooms
 * are made: the heating, ventilation and electrical rooms come from the cellar, the entrance hall
 * from the ground floor, and 'Küche' just from the rooms of a Kita.
 */
interface Plant {
  /**
   * None of the lists is empty; they hold one to four names, and 446 has a single one.
   */
  readonly names: readonly string[];
  /**
   * Two to four for each category. They belong to the category and not to one name, so a
   * 'Wärmepumpe' under 421 shares its list with the 'Pelletkessel'.
   */
  readonly parts: readonly string[];
  /** The kind of room it stands in. */
  readonly room: string;
}

/** Installations and components of each category, by the code that its name begins with. */
export const PLANT: Readonly<Record<string, Plant>> = {
  411: {
    names: ['Hebeanlage', 'Fettabscheider'],
    parts: ['Tauchpumpe', 'Schwimmerschalter', 'Rückschlagklappe'],
    room: 'Heizungsraum',
  },
  412: {
    names: ['Trinkwasserstation', 'Enthärtungsanlage', 'Druckerhöhungsanlage'],
    parts: ['Rückspülfilter', 'Druckminderer', 'Systemtrenner'],
    room: 'Heizungsraum',
  },
  421: {
    names: ['Gas-Brennwertkessel', 'Wärmepumpe', 'Fernwärme-Übergabestation', 'Pelletkessel'],
    parts: ['Brenner', 'Ausdehnungsgefäß', 'Sicherheitsventil', 'Abgasklappe'],
    room: 'Heizungsraum',
  },
  422: {
    names: ['Heizkreisverteiler', 'Warmwasserspeicher'],
    parts: ['Umwälzpumpe', 'Mischventil', 'Wärmemengenzähler'],
    room: 'Heizungsraum',
  },
  423: {
    names: ['Heizkörper', 'Deckenstrahlplatte'],
    parts: ['Thermostatventil', 'Entlüfter'],
    room: 'Treppenhaus',
  },
  431: {
    names: ['Lüftungsanlage', 'Abluftanlage WC', 'Küchenabluft'],
    parts: ['Zuluftfilter', 'Ventilator', 'Brandschutzklappe', 'Wärmerückgewinnung'],
    room: 'Lüftungszentrale',
  },
  434: {
    names: ['Kaltwassersatz', 'Split-Klimagerät'],
    parts: ['Verdichter', 'Verflüssiger', 'Kondensatpumpe'],
    room: 'Lüftungszentrale',
  },
  442: {
    names: ['Photovoltaikanlage', 'Notstromaggregat', 'Batterieanlage'],
    parts: ['Wechselrichter', 'Modulfeld', 'Batterieblock'],
    room: 'Elektroraum',
  },
  443: {
    names: ['Hauptverteilung', 'Unterverteilung'],
    parts: ['Leistungsschalter', 'Überspannungsschutz', 'FI-Schutzschalter'],
    room: 'Elektroraum',
  },
  445: {
    names: ['Sicherheitsbeleuchtung', 'Außenbeleuchtung'],
    parts: ['Zentralbatterie', 'Rettungszeichenleuchte', 'Dämmerungsschalter'],
    room: 'Elektroraum',
  },
  446: { names: ['Blitzschutzanlage'], parts: ['Fangstange', 'Trennstelle'], room: 'Treppenhaus' },
  454: {
    names: ['Sprachalarmanlage', 'Lautsprecheranlage'],
    parts: ['Verstärker', 'Sprechstelle'],
    room: 'Elektroraum',
  },
  456: {
    names: ['Brandmeldeanlage', 'Einbruchmeldeanlage', 'Rauchabzugsanlage'],
    parts: ['Rauchmelder', 'Handfeuermelder', 'Sirene'],
    room: 'Eingangshalle',
  },
  461: {
    names: ['Personenaufzug', 'Lastenaufzug'],
    parts: ['Türantrieb', 'Notrufgerät', 'Tragseil'],
    room: 'Treppenhaus',
  },
  469: {
    names: ['Automatiktür', 'Sektionaltor'],
    parts: ['Antrieb', 'Lichtschranke', 'Schließkantensicherung'],
    room: 'Eingangshalle',
  },
  471: {
    names: ['Kombidämpfer', 'Spülmaschine', 'Kühlzelle'],
    parts: ['Dosiergerät', 'Türdichtung'],
    room: 'Küche',
  },
  474: {
    names: ['Feuerlöscher', 'Wandhydrant', 'Sprinkleranlage'],
    parts: ['Schlauchhaspel', 'Alarmventil'],
    room: 'Flur',
  },
  481: {
    names: ['Gebäudeleittechnik', 'Regelung Heizung'],
    parts: ['Unterstation', 'Außenfühler', 'Raumfühler'],
    room: 'Elektroraum',
  },
};
