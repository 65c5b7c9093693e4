import { Component, inject } from '@angular/core';

import { DialogService } from '../../../components/dialog/dialog.service';
import { maxPictures, type PictureGroup } from '../../../services/pictures/kinds';
import { ConfigurationService } from '../../../services/state/configuration.service';
import { type DefectInfo, ParametersService } from '../../../services/state/parameters.service';
import { DownloadSearch } from '../../../services/transfer/download/download-search';
import { listed } from '../../../services/transfer/upload/record-names';
import { onChosen } from '../../../services/unfinished/unfinished.service';
import { ModuleListComponent } from '../../list/module-list.component';
import { RecordListPage } from '../../list/record-list-page';
import { AuswahlhelperModal } from '../auswahlhelper/auswahlhelper.modal';
import { begunAgain } from '../elements';
import { emptyHint } from '../open-list.service';
import { mglDownload } from './mgl-download';
import { MstMglEditPage } from './mgl-form.page';
import { localDefects, mglCaller, type MglListRow } from './mgl-list-data';

/** The defects on the device: all of them, or those that another page wants to see. */
@Component({
  selector: 'app-mst-mgl',
  imports: [ModuleListComponent],
  templateUrl: './mgl-list.page.html',
})
export class MstMglPage extends RecordListPage<MglListRow> {
  private readonly dialogs = inject(DialogService);

  protected readonly kind = { element: 'mangel' } as const;
  protected readonly deleteQuestion = 'MANGEL.LIST.deletedefect';
  protected readonly caller = mglCaller(inject(ParametersService));
  protected readonly hint = `MANGEL.LIST.${emptyHint(this.caller)}`;
  protected readonly search = new DownloadSearch(mglDownload());
  protected readonly farbe = 'mst';
  protected readonly pictures: readonly PictureGroup[] = ['mangel'];
  /** New defects go up with a photo or not at all, if they may have one. */
  private readonly appfotoverpflichtung = mustHavePhoto(inject(ConfigurationService));

  constructor() {
    super();
    onChosen((left) => {
      if (left.record_id) return this.editElement({ mglid: left.record_id });
      const begun = begunAgain<DefectInfo>(left);
      return begun ? this.editElement(begun) : this.createMst();
    });
  }

  protected readElemente(): Promise<MglListRow[]> {
    return localDefects(this.db, this.translate, this.caller?.where);
  }

  protected override async send(ids: readonly number[]): Promise<void> {
    const bare = this.elemente().filter(
      ({ id, online_id, bilder }) => ids.includes(id) && !online_id && !bilder,
    );
    if (!this.appfotoverpflichtung || !bare.length) return super.send(ids);
    const text = (key: string) => this.translate.instant(`MANGEL.LIST.${key}`);
    const names = listed(bare.map(({ title }) => title));
    await this.overlays.presentAlert(`${text('message6')}<br><br>${text('lacks')}: ${names}`);
  }

  protected async createMst(): Promise<void> {
    if (this.road.busy()) return;
    const start = this.caller?.start;
    // a service check is about categories: each of its defects still needs an element
    if (start && start.typ !== 'tech_id') return this.editElement(start);
    const { farbe } = this;
    const objekt_id = start?.selectedObjekt_id ?? 0;
    const chosen = await this.dialogs.openDialog(
      AuswahlhelperModal,
      { typmst: 'mgl', farbe, objekt_id },
      { fades: false },
    );
    if (!chosen?.selectedItem) return;
    const { objekt_id: selectedObjekt_id, ...element } = chosen;
    const { ref_id = 0, ref_typ = '' } = start ?? {};
    await this.editElement({ ...element, selectedObjekt_id, ref_id, ref_typ });
  }

  /** Opens the form of the defect `mglid`, or of a new one on an element. */
  protected async editElement(info: Partial<DefectInfo>): Promise<void> {
    if (this.road.busy()) return;
    await this.dialogs.openDialog(MstMglEditPage, info);
    await this.loadElemente();
  }
}

function mustHavePhoto(configuration: ConfigurationService): boolean {
  const conf = (key: string) => configuration.getConfvalue(key);
  return conf('appfotoverpflichtung') === '1' && maxPictures('mglbilder', conf) > 0;
}
