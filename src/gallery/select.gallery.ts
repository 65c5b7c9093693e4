import { Component, signal } from '@angular/core';

import { AuswahlfeldhelperComponent } from '../app/components/select/auswahlfeldhelper.component';
import { SelectComponent } from '../app/components/select/select.component';
import type { SelectGroup, SelectItem } from '../app/services/lists/search';
import { GalleryFrameComponent } from './gallery-frame.component';

const LONG =
  'Lüftungszentrale mit Wärmerückgewinnung, Feuerschutzklappen und Brandfallsteuerung im Technikgeschoss Nordost';

function room(id: number, name: string): SelectItem {
  return { id, text: name, beschsuche: name };
}

function floor(id: number, name: string, besch: SelectItem[]): SelectGroup {
  return {
    id,
    text: name,
    beschsuche: [name, ...besch.map((entry) => entry.text)].join(' '),
    besch,
  };
}

@Component({
  selector: 'gallery-select',
  imports: [AuswahlfeldhelperComponent, GalleryFrameComponent, SelectComponent],
  template: `
    <gallery-frame titel="Selects">
      <h2>Grouped</h2>
      <tarvo-select
        headerText="Raum auswählen"
        farbe="mst"
        [items]="floors"
        [groupSelect]="true"
        [itemText]="'Flur 1.01'"
        [scopevariable]="room()"
        (do)="room.set($event)"
      />
      <h2>Flat, nothing chosen</h2>
      <tarvo-select
        headerText="Adresse auswählen"
        [items]="firms"
        [scopevariable]="firm()"
        (do)="firm.set($event)"
      />
      <h2>10,000 entries in one group</h2>
      <tarvo-select headerText="Anlage auswählen" [items]="many" [groupSelect]="true" />
      <h2>Disabled</h2>
      <tarvo-select itemText="Flur 1.01" [istdisable]="true" />
      <h2>Single</h2>
      <single-select
        textfeld="kurzname"
        [items]="objects"
        [scopevariable]="object()"
        (do)="took($event)"
      />
      <h2>Single, disabled</h2>
      <single-select textfeld="kurzname" [items]="objects" [istdisable]="true" />
      <p>
        Reported: <output>{{ reported() }}</output>
      </p>
    </gallery-frame>
  `,
})
export class SelectGallery {
  protected readonly room = signal<number | string>(3);
  protected readonly firm = signal<number | string>(0);
  protected readonly object = signal<number | string>(2);
  protected readonly reported = signal('');

  protected readonly floors = [
    floor(1, 'Erdgeschoss', [room(2, 'Foyer'), room(3, 'Flur 1.01'), room(4, LONG)]),
    floor(5, 'Untergeschoss mit Tiefgarage', [
      ...Array.from({ length: 40 }, (_, i) => room(10 + i, `Stellplatz ${i + 1}`)),
      room(60, `Ölager, ${LONG}`),
    ]),
  ];

  protected readonly firms: SelectItem[] = [
    { id: 'f1', text: 'Aufzugsdienst Süd', besch: '', beschsuche: 'Aufzugsdienst Süd' },
    { id: 'f2', text: 'Brandschutz Nord', besch: LONG, beschsuche: `Brandschutz Nord ${LONG}` },
  ];

  protected readonly many = [
    floor(
      1,
      'Anlagen',
      Array.from({ length: 10_000 }, (_, i) =>
        room(i + 1, `${i % 7 ? 'Brandschutzklappe' : LONG} ${i + 1}`),
      ),
    ),
  ];

  protected readonly objects = [
    { id: 1, kurzname: 'Rathaus' },
    { id: 2, kurzname: 'Grundschule am Wald' },
    { id: 3, kurzname: LONG },
    ...Array.from({ length: 200 }, (_, i) => ({ id: 4 + i, kurzname: `Objekt ${i + 1}` })),
  ];

  protected took(id: number | string): void {
    this.object.set(id);
    this.reported.update((text) => `${text} ${id}`);
  }
}
