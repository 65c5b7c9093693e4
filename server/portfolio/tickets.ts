import type { Store } from '../store.ts';
import { ROOTS, categoryNamed } from './categories.ts';
import { day } from './day.ts';
import { type Place, type Urgency, addNamedValues, lock, placed, priorityId } from './lookup.ts';

interface Ticket {
  readonly text: string;
  readonly at: Place;
  readonly category?: string;
  /** The deadline in days from today. */
  readonly due?: number;
  readonly status?: 0 | 1 | 2;
  readonly prio?: Urgency;
  readonly photos?: readonly string[];
  readonly values?: Readonly<Record<string, string>>;
  /** Who wrote it, by user id, and what. */
  readonly history?: readonly (readonly [number, string])[];
  readonly locked?: boolean;
}

const TICKETS: readonly Ticket[] = [
  {
    text: 'Stühle für Elternabend stellen',
    at: ['raum', 1, 'Klassenraum'],
    category: 'Hausmeister',
    due: 2,
    photos: ['stellplan.jpg'],
    values: { 'Rückruf erbeten': '1', Ansprechzeit: 'ab 14 Uhr' },
    history: [
      [5, 'Bitte 60 Stühle in Reihen.'],
      [1, 'Erledige ich am Vormittag.'],
      [5, '👍'],
    ],
  },
  {
    text: 'Möbel umstellen',
    at: ['raum', 2, 'Besprechungsraum'],
    category: 'Hausmeister',
    due: 5,
    status: 1,
    history: [[4, 'Tisch & Schrank = 2 Personen, Raum #0.07, 50 % + Rest morgen <b>früh</b>']],
  },
  { text: 'Schild anbringen', at: ['gebaeude', 2, 'Anbau'], category: 'Hausmeister', due: 12 },
  {
    text: 'Graffiti entfernen',
    at: ['gebaeude', 1, 'Turnhalle'],
    category: 'Reinigung',
    due: -4,
    prio: 'hoch',
    photos: ['wand links.jpg', 'wand rechts & oben.jpg'],
  },
  {
    text: 'Sonderreinigung nach Veranstaltung',
    at: ['raum', 1, 'Eingangshalle'],
    category: 'Reinigung',
    due: 1,
    status: 1,
  },
  { text: 'Seife nachfüllen', at: ['raum', 3, 'WC'], category: 'Reinigung', due: 0, prio: 'hoch' },
  {
    text: 'Schlüssel verloren',
    at: ['objekt', 3],
    category: 'Schlüssel',
    due: -15,
    prio: 'hoch',
    history: [[8, 'Generalschlüssel? Dann müssen wir die Schließanlage prüfen.']],
  },
  { text: 'Schlüssel für Technikraum', at: ['raum', 2, 'Heizungsraum'], category: 'Schlüssel' },
  { text: 'Arbeitsplatz umziehen', at: ['raum', 2, 'Büro'], category: 'Umzug', due: 25 },
  {
    text: "Klavier in 'Raum 7' bringen",
    at: ['objekt', 1],
    category: 'Umzug',
    due: 40,
    prio: 'niedrig',
  },
  { text: 'Anlage piept', at: ['anlage', 1, 0], category: 'Sonstiges', due: 3, prio: 'hoch' },
  { text: 'Zugang für Firma', at: ['anlage', 2, 0], category: 'Sonstiges', due: 6, status: 1 },
  { text: 'Anfrage ohne Kategorie', at: ['objekt', 2], due: 8 },
  { text: 'Fundsachen abgeholt', at: ['objekt', 1], category: 'Sonstiges', due: -2, status: 2 },
  { text: 'Beamer leihen', at: ['objekt', 2], category: 'Sonstiges', due: 4, locked: true },
];

export function addTickets(store: Store): void {
  for (const { text, at, due, prio = 'mittel', photos = [], ...ticket } of TICKETS) {
    const { kind, id: target } = placed(store, at);
    const { category, status = 0, values, history = [], locked } = ticket;
    const id = store.insert('vrk_ticket', {
      beschreibung: text,
      typ: kind,
      target,
      objekt_id: at[1],
      kat_id: category ? categoryNamed(ROOTS.tickets, category).id : 0,
      status,
      frist: due === undefined ? '0000-00-00' : day(due),
      ticket_prio: priorityId(store, 4, prio),
      // the objects' own, see `arTicketBearbeiter`
      zustaendigkeit: at[1] % 2 ? 4 : 3,
      ersteller: 5,
      ticket_source: 'portal',
      melder_name: 'Leitstelle',
      melder_telefon: '05551 200-110',
      melder_email: 'leitstelle@wernstadt.example',
      bilder: photos.length,
      bilderliste: JSON.stringify(photos),
    });
    addNamedValues(store, 'vrk_spezifikation_value_ticket', 'ticket', id, values);
    for (const [index, [user, entry]] of history.entries())
      store.run(
        'INSERT INTO server_history (ticket_id, user_id, text, time) VALUES (?, ?, ?, ?)',
        id,
        user,
        entry,
        `${day(-2)} 09:${15 + index}:00`,
      );
    if (locked) lock(store, 'ticket', id);
  }
}
