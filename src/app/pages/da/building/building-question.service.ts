import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DialogService } from '../../../components/dialog/dialog.service';
import { AuswahllistePageModal } from '../../../components/select/auswahlliste.modal';
import { DbService } from '../../../services/db/db.service';
import { getGebaeude } from '../../../services/places/groups';

/** Asks for the building of something new. */
@Injectable({ providedIn: 'root' })
export class BuildingQuestion {
  readonly #db = inject(DbService);
  readonly #dialogs = inject(DialogService);
  readonly #translate = inject(TranslateService);

  /** 0 for none, also where the object has no buildings. Nothing when the user leaves it open. */
  async ask(objekt_id: number, { orNone = true } = {}): Promise<number | undefined> {
    const gebaeude = await getGebaeude(this.#db, objekt_id);
    if (!gebaeude.length) return 0;
    const text = (key: string): string => this.#translate.instant(key);
    const none = { id: 0, bezeichnung: text('GENERAL.FM.nobuilding') };
    const choice = await this.#dialogs.openDialog(AuswahllistePageModal, {
      headertext: text('GENERAL.FM.selectbuilding'),
      items: [...(orNone ? [none] : []), ...gebaeude].map(({ id, bezeichnung }) => ({
        id,
        text: bezeichnung,
        beschsuche: bezeichnung,
      })),
      farbe: 'da',
    });
    return choice && choice.elementid !== '' ? +choice.elementid : undefined;
  }
}
