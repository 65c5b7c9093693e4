import { Component, inject, signal } from '@angular/core';
import { IonButton, IonToggle } from '@ionic/angular';

import { categoryRows, leavesOf, ROOTS } from '../../server/portfolio/categories';
import { FIELDS } from '../../server/portfolio/fields';
import { DaFormsComponent } from '../app/pages/da/forms/da-forms.component';
import { DbService } from '../app/services/db/db.service';
import { insertMany, qb } from '../app/services/db/statements';
import { ModuleService } from '../app/services/modules/module.service';
import { ToolsService } from '../app/services/state/tools.service';
import { insert } from '../testing/rows';
import { GalleryFrameComponent } from './gallery-frame.component';

const TABLES = [
  'vrk_objekte',
  'vrk_raumbuch_gebaeude',
  'vrk_raumbuch',
  'vrk_anlagen',
  'vrk_anlagen_teile',
  'vrk_categories',
  'vrk_spezifikationen',
  'vrk_standardbezeichnungen',
  'vrk_zustandsbewertung',
  'vrk_lastids',
] as const;

const BUILDING = { objekt_id: 3, geb_id: 1 };
const [PLANT] = leavesOf(ROOTS.plant);

/** The forms of data collection over a page. */
@Component({
  selector: 'gallery-forms',
  imports: [DaFormsComponent, GalleryFrameComponent, IonButton, IonToggle],
  template: `
    <gallery-frame titel="Forms of data collection">
      <ion-button expand="block" (click)="forms.addRaum(floor)">New room</ion-button>
      <ion-button expand="block" (click)="forms.edit('raeume', 21)">Room</ion-button>
      <ion-button expand="block" (click)="forms.addAnlage(building)">New installation</ion-button>
      <ion-button expand="block" (click)="forms.edit('anlagen', 1)">Installation</ion-button>
      <ion-button expand="block" (click)="forms.copy('anlagen', 1, 'Lüftung')">Copy it</ion-button>
      <ion-button expand="block" (click)="forms.addBauteil(1)">New component</ion-button>
      <ion-button expand="block" (click)="forms.edit('teile', 1)">Component</ion-button>
      <p><ion-toggle (ionChange)="rule($event.detail.checked)">Rule for codes</ion-toggle></p>
      <p>
        Changes: <output>{{ changes() }}</output>
      </p>
    </gallery-frame>
    <da-forms #forms page="DaAnlagenPage" (changed)="changes.set(changes() + 1)" />
  `,
})
export class FormsGallery {
  private readonly db = inject(DbService);
  private readonly tools = inject(ToolsService);

  protected readonly building = BUILDING;
  protected readonly floor = { ...BUILDING, etage_id: 11 };
  protected readonly changes = signal(0);

  constructor() {
    inject(ModuleService).module.set(['mangel', 'anl-stoerung', 'zustandsbewertung']);
    this.rule(false);
    void this.start();
  }

  protected rule(on: boolean): void {
    const values = {
      regisaktiv: 1,
      standardbez: 1,
      techstruktur_din276_id: ROOTS.plant,
      techstruktur_din277_id: ROOTS.rooms,
      sco: on ? 'ovra' : '',
    };
    this.tools.config.set(
      Object.entries(values).map(([key, value]) => ({ key, value: `${value}` })),
    );
  }

  private async start(): Promise<void> {
    await this.db.createMissing();
    await this.db.querybatch([
      ...TABLES.map((table) => qb.deleteFrom(table)),
      insertMany('vrk_categories', categoryRows()),
      insertMany('vrk_spezifikationen', FIELDS),
    ]);
    const { objekt_id, geb_id } = BUILDING;
    const tech_id = PLANT.id;
    await insert(this.db, 'vrk_objekte', { id: 3, kurzname: 'Grundschule', in_bearbeitung: 1 });
    await insert(this.db, 'vrk_raumbuch_gebaeude', { id: 1, objekt_id, bezeichnung: 'Turnhalle' });
    await insert(
      this.db,
      'vrk_raumbuch',
      { id: 11, objekt_id, gebaeude: geb_id, bezeichnung: 'Erdgeschoss' },
      { id: 21, objekt_id, geschoss: 11, bezeichnung: 'Umkleide', barcode: '1', online_id: 21 },
      { id: 22, objekt_id, geschoss: 11, bezeichnung: 'Heizungsraum', barcode: '2' },
    );
    const code = { anzahl: 1, tech_id, barcode: '71798765432' };
    await insert(this.db, 'vrk_anlagen', {
      id: 1,
      ...BUILDING,
      raum_id: 22,
      name: 'Lüftung',
      online_id: 1,
      baujahr: 1998,
      ...code,
    });
    await insert(
      this.db,
      'vrk_anlagen_teile',
      { id: 1, anlage_id: 1, raum_id: 22, bezeichnung: 'Zuluftventilator', ...code, tech_id: 0 },
      { id: 2, anlage_id: 1, bezeichnung: 'Filter', ...code },
    );
    await insert(
      this.db,
      'vrk_standardbezeichnungen',
      { id: 1, kat_id: tech_id, typ: 'anlage', standardtext: 'Hebeanlage' },
      { id: 2, kat_id: tech_id, typ: 'teil', standardtext: 'Pumpe' },
    );
    await insert(this.db, 'vrk_zustandsbewertung', { zb_id: 5, objekt_id, zb_typ: 'anlage' });
  }
}
