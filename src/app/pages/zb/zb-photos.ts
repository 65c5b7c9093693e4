import { inject, Injectable } from '@angular/core';

import { CameraPage } from '../../components/camera/camera.page';
import { DialogService } from '../../components/dialog/dialog.service';
import { DbService } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { Walk } from '../../services/evaluation/walk/walk';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';
import { shownCount } from '../evaluation/shown-count';

/** An installation can have so many here. */
const PHOTOS = 4;

/** The photos of the installation that a condition assessment shows, as its register has them. */
@Injectable()
export class ZbPhotos {
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #road = inject(UploadRoad);
  readonly #walk = inject(Walk);

  readonly #count = shownCount(0, async ({ evaluated: { itemtyp, itemref } }) =>
    itemtyp === 'anlage_id' ? ((await this.#installation(itemref))?.bilder ?? 0) : 0,
  );
  readonly anlagebilder = this.#count.value;

  async photoModal(): Promise<void> {
    if (this.#road.busy()) return;
    const { itemref: id, objekt_id } = this.#walk.shown()!.evaluated;
    const installation = await this.#installation(id);
    await this.#dialogs.openDialog(CameraPage, {
      pfad: 'anlagen',
      id,
      onlineid: installation?.online_id ?? 0,
      objekt_id,
      max: PHOTOS,
    });
    await this.#count.recount();
  }

  async #installation(id: number) {
    const installations = qb.selectFrom('vrk_anlagen').select(['online_id', 'bilder']);
    return (await this.#db.query(installations.where('id', '=', id))).rows.at(0);
  }
}
