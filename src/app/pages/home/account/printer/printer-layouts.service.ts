import { inject, Injectable, signal } from '@angular/core';

import { Store } from '../../../../platform/store';
import { DbService } from '../../../../services/db/db.service';
import { qb } from '../../../../services/db/statements';
import { SharedService } from '../../../../services/state/shared.service';

interface Layout {
  readonly id: number;
  readonly name: string | null;
  readonly blename: string | null;
}

/** The label layouts of the account. Each belongs to a printer, known by its Bluetooth name. */
@Injectable({ providedIn: 'root' })
export class PrinterLayouts {
  readonly #db = inject(DbService);
  readonly #shared = inject(SharedService);
  readonly #store = inject(Store);

  readonly druckerkonfarray = signal<readonly Layout[]>([]);
  /** The chosen layout, 0 for none. */
  readonly druckerkonf_id = signal(0);

  async loaddruckerkonfarray(): Promise<void> {
    const { rows } = await this.#db.query(
      qb
        .selectFrom('vrk_druckerkonf')
        .select(['id', 'konfname as name', 'blename', 'aktiv'])
        .orderBy('konfname'),
    );
    const chosen = rows.findLast(({ aktiv }) => aktiv === 1);
    this.druckerkonfarray.set(rows);
    this.druckerkonf_id.set(chosen?.id ?? 0);
    // A download may have given the layout another printer.
    if (chosen && (chosen.blename ?? '') !== this.#shared.druckername()) {
      await this.#updatedruckername(chosen.blename);
    }
  }

  async changeDrucker(id: number): Promise<void> {
    const chosen = this.druckerkonfarray().find((layout) => layout.id === id);
    if (!chosen) return;
    await this.#db.querybatch([
      qb.updateTable('vrk_druckerkonf').set({ aktiv: 0 }),
      qb.updateTable('vrk_druckerkonf').set({ aktiv: 1 }).where('id', '=', id),
    ]);
    this.druckerkonf_id.set(id);
    await this.#updatedruckername(chosen.blename);
  }

  async #updatedruckername(blename: string | null): Promise<void> {
    const name = blename ?? '';
    this.#shared.druckername.set(name);
    await this.#store.set('printername', name);
    // The next print looks for the printer of this name.
    await this.#store.set('printeruuid', '');
  }
}
