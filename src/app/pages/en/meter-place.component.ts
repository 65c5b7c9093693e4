import { Component, computed, inject, input, model, resource } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { ChoiceFieldComponent } from '../../components/fields/choice-field.component';
import { FixedFieldComponent } from '../../components/fields/fixed-field.component';
import { PlaceSelectComponent } from '../../components/places/place-select.component';
import { DbService } from '../../services/db/db.service';
import type { Meter, MeterKind } from '../../services/meters/meters';
import { findIn, getAnlagen, getGebaeude, getRaume, inUse } from '../../services/places/groups';
import { withHeld } from '../../services/places/place';
import { SharedService } from '../../services/state/shared.service';
import type { MeterLists } from './en-data';
import { METER_PLACES, moved, placeIn, placeName } from './meter-place';

/** What a meter is at: an object, a room or an installation, for a form with the class `fields`. */
@Component({
  selector: 'meter-place',
  imports: [ChoiceFieldComponent, FixedFieldComponent, PlaceSelectComponent, TranslatePipe],
  template: `
    @let at = place();
    <choice-field
      [name]="'ENERGIE.type' | translate"
      [items]="types"
      [value]="typ()"
      [fixed]="fixed()"
      (chosen)="move({}, $any($event))"
    />
    <choice-field
      [name]="'GENERAL.FM.object' | translate"
      [title]="'GENERAL.FM.objects' | translate"
      [items]="objects()"
      [value]="at.objekt_id"
      [none]="'GENERAL.FM.selectobject' | translate"
      [empty]="shared.objekteRead() ? ('GENERAL.ALERTS.noobjects' | translate) : ''"
      [fixed]="fixed()"
      (chosen)="move({ objekt_id: +$event })"
    />
    @if (at.objekt_id && typ() !== 'objekt') {
      <choice-field
        [name]="'GENERAL.FM.building' | translate"
        [title]="'GENERAL.FM.buildings' | translate"
        [items]="buildings()"
        [value]="at.geb_id"
        [none]="(fixed() ? 'GENERAL.GENERAL.unassigned' : 'GENERAL.FM.selectbuilding') | translate"
        [fixed]="fixed()"
        (chosen)="move({ geb_id: +$event })"
      />
      @if (fixed()) {
        <fixed-field
          [name]="(typ() === 'raum' ? 'GENERAL.FM.room' : 'ANLAGEN.unit') | translate"
          [value]="name.value()"
        />
      } @else if (typ() === 'anlage') {
        <place-select
          typ="anlage"
          [groups]="units()"
          [value]="at.anlage_id"
          (chosen)="moveToUnit($event)"
        />
      } @else if (at.geb_id) {
        <place-select
          typ="raum"
          [groups]="rooms()"
          [value]="at.raum_id"
          (chosen)="move({ raum_id: $event })"
        />
      }
    }
  `,
  styles: ':host { display: contents }',
})
export class MeterPlaceComponent {
  private readonly db = inject(DbService);
  protected readonly shared = inject(SharedService);
  private readonly translate = inject(TranslateService);

  readonly meter = model.required<Meter>();
  readonly typ = model.required<MeterKind>();
  readonly objekte = input.required<MeterLists['objekte']>();
  /** The place is only shown. */
  readonly fixed = input(false);

  protected readonly types = METER_PLACES.map(({ id, label }) => ({
    id,
    name: this.translate.instant(label) as string,
  }));
  protected readonly objects = computed(() => {
    const { objekt_id } = this.place();
    // it may be in one that has no meters by now
    const own = this.shared.objekte().find(({ id }) => id === objekt_id)?.kurzname;
    const offered = this.objekte().map(({ id, kurzname }) => ({ id, name: kurzname }));
    return withHeld(offered, objekt_id, own ?? this.missing());
  });
  /** The lists are read anew for another place alone, not for each letter of the meter's name. */
  protected readonly place = computed(() => placeIn(this.meter()), {
    equal: (a, b) => JSON.stringify(a) === JSON.stringify(b),
  });
  private readonly gebaeude = resource({
    params: () => this.place().objekt_id || undefined,
    loader: ({ params }) => getGebaeude(this.db, params),
    defaultValue: [],
  });
  protected readonly buildings = computed(() =>
    withHeld(
      this.gebaeude.value().map(({ id, bezeichnung }) => ({ id, name: bezeichnung })),
      this.place().geb_id,
      this.gebaeude.isLoading() ? '…' : this.missing(),
    ),
  );
  private readonly raeume = resource({
    params: () => (!this.fixed() && this.typ() === 'raum' && this.place().geb_id) || undefined,
    loader: ({ params }) => getRaume(this.db, params),
  });
  protected readonly rooms = computed(() => {
    const raeume = this.raeume.value();
    return raeume && inUse(raeume, this.place().raum_id);
  });
  private readonly anlagen = resource({
    params: () => (!this.fixed() && this.typ() === 'anlage' && this.place().objekt_id) || undefined,
    loader: ({ params }) => getAnlagen(this.db, params, { uncategorised: true }),
  });
  /** By the categories that are left. */
  protected readonly units = computed(() => {
    const anlagen = this.anlagen.value();
    return anlagen && inUse(anlagen, this.place().anlage_id).filter(({ besch }) => besch.length);
  });
  protected readonly name = resource({
    params: () => (this.fixed() ? this.place() : undefined),
    loader: async ({ params }) => (await placeName(this.db, params)) ?? this.missing(),
    defaultValue: '…',
  });

  private missing(): string {
    return this.translate.instant('GENERAL.GENERAL.nothere');
  }

  /** Its building is the meter's. */
  protected moveToUnit(anlage_id: number): void {
    const unit = findIn(this.units() ?? [], anlage_id)?.item;
    this.move(unit ? { anlage_id, geb_id: unit.geb_id } : { anlage_id });
  }

  protected move(to: Partial<Meter>, typ = this.typ()): void {
    this.meter.set(moved(this.meter(), typ, to));
    this.typ.set(typ);
  }
}
