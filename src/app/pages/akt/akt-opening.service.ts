import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';

import { Codes } from '../../components/code/codes.service';
import { getElementbyBarcode } from '../../services/codes/stored-codes';
import { DbService } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { PLACE_BY_TYP } from '../../services/elements/kinds';
import { noteOpened } from '../../services/elements/opened';
import { escapeText } from '../../services/formats/text';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ConfigurationService } from '../../services/state/configuration.service';
import { ParametersService } from '../../services/state/parameters.service';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';
import { OpenEvaluation } from '../evaluation/open';
import type { AktItem } from './akt-items';
import type { TaskElement } from './task/elements';
import { noteShown } from './task/shown-element';
import { loadTask } from './task/task-data';

type InHand = Pick<TaskElement, 'rid' | 'typ'>;

const TASK = 'AktListePage/AktMenuEditPage';
const PARTS: Readonly<Record<string, 'qs' | 'rb' | 'tb'>> = { Qs: 'qs', Rb: 'rb', Tb: 'tb' };

/** Opens an activity on the page on which it is done. */
@Injectable({ providedIn: 'root' })
export class AktOpening {
  readonly #codes = inject(Codes);
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #evaluations = inject(OpenEvaluation);
  readonly #navParams = inject(ParametersService);
  readonly #overlays = inject(OverlaysService);
  readonly #road = inject(UploadRoad);
  readonly #router = inject(Router);
  readonly #translate = inject(TranslateService);

  /**
   * A task begins at the `element` that the user has in hand, if it asks about that; without one where a
   * sudden end has left it. With `fromscanner` its code has just been scanned.
   */
  async toEdit(item: AktItem, fromscanner = false, element?: InHand): Promise<void> {
    // it may be on its way to the server
    if (this.#road.busy()) return;
    const { typ, typ2, akt_ref, special, qctyp } = item;
    if (typ === 'Tk') {
      const scans = Number(this.#configuration.getConfvalue('checkappbarcode')) === 1;
      let scanned: InHand | undefined;
      if (scans && !fromscanner && qctyp === 'Anlage' && (await this.#hasCode(item))) {
        scanned = await this.#scanned(item);
        if (!scanned) return;
      }
      const inHand = element ?? scanned;
      const note = async () => {
        if (inHand) await noteShown(this.#db, item.id, inHand);
        await noteOpened(this.#db, 'akt', item.id);
      };
      if (!(await this.#overlays.stored(note))) return;
      this.#navParams.setParams({});
      await this.#router.navigateByUrl(TASK);
    } else if (typ === 'Qs') await this.#evaluations.serviceCheck(PARTS[typ2], akt_ref);
    else if (typ === 'Ck') await this.#evaluations.quickCheck(akt_ref, special);
    else await this.#tell('ACTIVITIES.cantopen');
  }

  /** Without one at the place of the activity there is nothing to scan. */
  async #hasCode({ id }: AktItem): Promise<boolean> {
    const activities = qb
      .selectFrom('vrk_aktivitaeten')
      .select('akt_instandhaltungsstandort as at');
    const { at = 0 } = (await this.#db.query(activities.where('akt_id', '=', id))).rows.at(0) ?? {};
    // an installation and a component can have the same number: the task tells which it is
    const elements = (await loadTask(this.#db, id))?.secuency.filter(({ rid }) => rid === at);
    for (const typ of ['anlage', 'teil'] as const) {
      if (elements?.length && !elements.some((each) => each.typ === typ)) continue;
      const places = qb.selectFrom(PLACE_BY_TYP[typ].table as 'vrk_anlagen').select('id');
      const coded = places.where('id', '=', at).where('barcode', 'not in', ['', 'undefined']);
      if ((await this.#db.query(coded)).rows.length) return true;
    }
    return false;
  }

  /** Whoever does it has to stand at one of its installations or components: at this one. */
  async #scanned({ id }: AktItem): Promise<InHand | undefined> {
    const code = await this.#codes.scan();
    if (!code) return undefined;
    try {
      const { teil_id, anlage_id, name } = await getElementbyBarcode(this.#db, code, [
        'anlage',
        'teil',
      ]);
      const at = teil_id || anlage_id;
      const found = await this.#db.query(
        qb
          .selectFrom('vrk_aktivitaeten')
          .select('akt_id')
          .where('akt_id', '=', id)
          .where('akt_instandhaltungsstandort', '=', at),
      );
      if (at && found.rows.length) return { typ: teil_id ? 'teil' : 'anlage', rid: at };
      if (at) await this.#tell('ACTIVITIES.otherelement', { name: escapeText(name) });
      else await this.#tell('GENERAL.ALERTS.barcodenotfound');
    } catch (error) {
      await this.#overlays.presentAlert(escapeText(error));
    }
    return undefined;
  }

  #tell(key: string, values?: object): Promise<void> {
    return this.#overlays.presentAlert(this.#translate.instant(key, values));
  }
}
