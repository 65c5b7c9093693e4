import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CameraPage } from '../../../components/camera/camera.page';
import { DialogService } from '../../../components/dialog/dialog.service';
import { TippsPage } from '../../../components/tipps/tipps.page';
import { type Evaluated, picturesOf } from '../../../services/evaluation/answers/answers';
import type { Frage } from '../../../services/evaluation/answers/question';
import { Walk } from '../../../services/evaluation/walk/walk';
import { escapeText } from '../../../services/formats/text';
import { log } from '../../../services/log';
import { Pictures } from '../../../services/pictures/pictures.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { Prompts } from '../../../services/screen/prompts.service';
import type { Aktion } from './actions';
import { AuswahlelementPage } from './auswahlelement.page';
import { lossSentences } from './category-loss';

/** What the question box asks of its page. Measures and faults are up to the page itself. */
@Injectable()
export class QuestionDialogs {
  readonly #dialogs = inject(DialogService);
  readonly #overlays = inject(OverlaysService);
  readonly #pictures = inject(Pictures);
  readonly #prompts = inject(Prompts);
  readonly #translate = inject(TranslateService);
  readonly #walk = inject(Walk);

  async fragenaktionen(aktion: Aktion): Promise<void> {
    if (aktion.funktion === 'update')
      return this.#walk.updateStatus().catch((error) => log('updateStatus', error));
    const { funktion, frage } = aktion;
    if (funktion === 'updateFrage') await this.#save(frage);
    if (funktion === 'bm') await this.#remark(frage);
    if (funktion === 'photo') await this.#photos(frage, this.#walk.shown()!.evaluated);
    if (funktion === 'deakt') await this.#hide(frage);
    if (funktion === 'tfrage') await this.#exchange(frage);
    if (funktion === 'showtipp') await this.#dialogs.openDialog(TippsPage, { frage, farbe: 'qs' });
    if (funktion === 'showkomm')
      await this.#overlays.presentAlert(
        escapeText(frage.kommentar),
        this.#text('GENERAL.ALERTS.comment'),
      );
  }

  /** Asks for a remark, and stores it. After "cancel" it is as it was. */
  async editRemark(before: string, store: (text: string) => Promise<unknown>): Promise<void> {
    let kept = false;
    const text = await this.#prompts.presentPrompt(
      this.#text('GENERAL.ALERTS.editremark'),
      this.#text('GENERAL.ALERTS.placehoderremark'),
      this.#text('GENERAL.ALERTS.remark'),
      before,
      'textarea',
      (typed) => {
        kept = true;
        return store(typed);
      },
    );
    if (text !== undefined || kept) await store(text ?? before);
  }

  #save(frage: Frage): Promise<boolean> {
    return this.#overlays.stored(() => this.#walk.updateFrage(frage));
  }

  #remark(frage: Frage): Promise<void> {
    return this.editRemark(frage.bemerkung, (text) => {
      frage.bemerkung = text;
      return this.#save(frage);
    });
  }

  async #photos(frage: Frage, evaluated: Evaluated): Promise<void> {
    const owner = picturesOf(evaluated, frage);
    if (!owner) return;
    const changed = async () => {
      frage.bilder = (await this.#pictures.list(owner)).length;
      await this.#save(frage);
    };
    await this.#dialogs.openDialog(CameraPage, { ...owner, changed });
  }

  async #hide(frage: Frage): Promise<void> {
    if (!frage.disabled && !(await this.#mayClear(frage, 'HELPERS.QUESTIONS.hide'))) return;
    await this.#overlays.stored(() => this.#walk.deactivatefrage(frage));
  }

  async #exchange(frage: Frage): Promise<void> {
    const elemente = await this.#walk.replacementsOf(frage);
    if (!elemente.length)
      return this.#overlays.presentAlert(this.#text('GENERAL.GENERAL.noquesttoselect'));
    const titel = this.#text('GENERAL.ALERTS.exchangequestion');
    const text = this.#text('GENERAL.GENERAL.selectquestion');
    const inputs = { elemente, titel, text, farbe: 'qs' };
    const chosen = await this.#dialogs.openDialog(AuswahlelementPage, inputs);
    const by = elemente.find(({ id }) => id === chosen?.id);
    if (!by || !(await this.#mayClear(frage, 'GENERAL.ALERTS.exchangequestion'))) return;
    await this.#overlays.stored(() => this.#walk.exchange(frage, by));
  }

  /** Asks only where more than the rating would be lost, or where something stays that belongs to it. */
  async #mayClear(frage: Frage, what: string): Promise<boolean> {
    const { fotos, massnahmen, kept, stoerungen } = await this.#walk.attachedTo(frage);
    const counts = {
      'GENERAL.ALERTS.remark': frage.bemerkung ? 1 : 0,
      'MODALS.camera.title': fotos.length,
      'MN.measures': massnahmen.length,
      'STO.malfunctions': stoerungen.length,
    };
    const sentences = lossSentences(this.#translate, 'HELPERS.QUESTIONS.loses', counts, kept);
    return !sentences.length || this.#overlays.confirm(sentences.join(' '), this.#text(what));
  }

  #text(key: string): string {
    return this.#translate.instant(key);
  }
}
