import { inject, Injectable, type OnDestroy } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';

import { Bluetooth } from '../../platform/bluetooth';
import { NotAllowed } from '../../platform/not-allowed';
import { Store } from '../../platform/store';
import { type CodeKind, hasCode, type Marks, setCode, setPrinted } from '../codes/stored-codes';
import { DbService } from '../db/db.service';
import type { BatchElement } from '../db/statements';
import { addNotes } from '../elements/notes';
import { log } from '../log';
import { ChangeMarks } from '../places/register/change-marks.service';
import { OverlaysService } from '../screen/overlays.service';
import { reasonOfDevice } from '../screen/reason';
import { ConfigurationService } from '../state/configuration.service';
import { SharedService } from '../state/shared.service';
import { ToolsService } from '../state/tools.service';
import { type Label, Labels, stringToBytes } from './label';
import { labelData, type OwnFields, type PrintedRecord, recordLabel } from './record-label';

const CHANNEL = {
  service: '38EB4A80-C570-11E3-9507-0002A5D5C51B',
  characteristic: '38EB4A82-C570-11E3-9507-0002A5D5C51B',
};
/** Label layouts mark with it where one write ends. */
const PIECE_END = '__';

const SEARCH_LIMIT = 10_000;
const ANSWER_LIMIT = 10_000;

type PrintedLabel = Omit<Label, 'copies'> & {
  /** How many things of this kind there are, each with its label. */
  anzahl?: number;
};

/** Says everything that the user has to know. */
class Trouble extends Error {}

/**
 * Prints labels on the chosen Bluetooth printer and tells what goes wrong. A page has it among its
 * own providers: the link to the printer stays for the next label and ends with the page.
 */
@Injectable()
export class LabelPrinter implements OnDestroy {
  readonly #bluetooth = inject(Bluetooth);
  readonly #changes = inject(ChangeMarks);
  readonly #configuration = inject(ConfigurationService);
  readonly #db = inject(DbService);
  readonly #labels = inject(Labels);
  readonly #overlays = inject(OverlaysService);
  readonly #shared = inject(SharedService);
  readonly #store = inject(Store);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);

  readonly #stored = new Subject<void>();
  /**
   * The database holds something new of a printed record. A slow printer confirms its label long after
   * the print, when the record's form may have closed.
   */
  readonly stored = this.#stored.asObservable();

  /** The printer in use. */
  #UUID = '';
  readonly #left = new AbortController();

  ngOnDestroy(): void {
    this.#left.abort();
    this.#disconnect();
  }

  /** Prints the label of a stored record, which remembers it. */
  async printRecord(
    kind: CodeKind,
    record: PrintedRecord,
    { marks = true, spez = [] }: { marks?: Marks; spez?: OwnFields } = {},
  ): Promise<void> {
    const sco = this.#configuration.getConfvalue('sco');
    const label = recordLabel(kind, record, (key) => this.#translate.instant(key));
    const daten = labelData(sco, record.lvpos ?? '', spez);
    const tell = () => this.#stored.next();
    const mark = (changes: readonly BatchElement[]) =>
      this.#changes.mark(kind, record.id, marks, changes);
    await this.#print(
      { ...label, daten, anzahl: record.anzahl },
      async () => {
        // what a label says is stored
        if (!(await hasCode(this.#db, kind, record))) await mark(setCode(kind, record));
        // a printer may never confirm the label that it has made
        const note = this.#db.query(addNotes('labelled', kind, [record.id]));
        await note.catch((error) => log('labelled', error));
        tell();
      },
      async () => {
        const printed = setPrinted(kind, record.id, 1);
        const stored = printed.length ? mark(printed) : Promise.resolve();
        await stored.then(tell, (error) => log('setPrinted', error));
      },
    );
  }

  /**
   * Completes at the end of the print, good or bad. `printed` hears when the label counts as
   * printed, which a slow printer confirms after the end.
   */
  print(label: PrintedLabel, printed?: () => void): Promise<void> {
    return this.#print(label, undefined, printed);
  }

  async #print(
    { anzahl = 1, ...label }: PrintedLabel,
    prepare?: () => Promise<void>,
    printed?: () => unknown,
  ): Promise<void> {
    const copies = anzahl > 1 ? await this.#askCopies(anzahl) : 1;
    if (!copies) return;
    this.#overlays.dowait();
    try {
      await this.#connect();
      this.#left.signal.throwIfAborted();
      await prepare?.();
      this.#wait('printing');
      const text = await this.#labels.getZPLCode({ ...label, copies });
      if (!text) throw this.#trouble('zplfail');
      await this.#send(text, printed);
      this.#overlays.stopwait();
    } catch (error) {
      this.#overlays.stopwait();
      await this.#tell(error);
    }
  }

  async #askCopies(anzahl: number): Promise<number | undefined> {
    const answers = [
      this.#translate.instant('GENERAL.BUTTONS.cancel'),
      this.#text('messages.printone'),
      this.#text('messages.printall', { anzahl }),
    ];
    const info = this.#translate.instant('GENERAL.ALERTS.info');
    const choice = await this.#overlays.choose(this.#text('messages.message1'), info, answers);
    return [undefined, 1, anzahl][choice ?? 0];
  }

  async #connect(): Promise<void> {
    this.#wait('connect');
    if (!this.#bluetooth.supported) throw this.#trouble('unsupported');
    if ((await this.#labels.layout()) === undefined) throw this.#trouble('noprinter');
    if (!(await this.#bluetooth.enabled())) throw this.#trouble('bluetoothfail');
    this.#UUID = this.#store.get('printeruuid') ?? '';
    if (this.#bluetooth.isConnected(this.#UUID)) return;
    this.#UUID = await this.#search();
    if (this.#bluetooth.isConnected(this.#UUID)) return;
    try {
      await this.#bluetooth.connect(this.#UUID);
    } catch (error) {
      log('Printer', error);
      throw this.#trouble('connfail');
    }
    if (this.#left.signal.aborted) this.#disconnect();
  }

  async #search(): Promise<string> {
    this.#wait('printersearch');
    const printername = this.#shared.druckername();
    const end = new AbortController();
    const timer = setTimeout(() => end.abort(), SEARCH_LIMIT);
    this.#left.signal.addEventListener('abort', () => end.abort());
    const id = await this.#bluetooth
      .search(printername, CHANNEL.service, end.signal)
      .finally(() => clearTimeout(timer));
    if (!id) throw this.#trouble('notfound', { printername });
    this.#wait('printerfound');
    await this.#store.set('printeruuid', id);
    return id;
  }

  /** Hands over all pieces at once. They are confirmed one by one, sometimes late or never. */
  #send(text: string, printed?: () => unknown): Promise<void> {
    const pieces = text.split(PIECE_END);
    // On an iPhone the first piece that gets through stands for all.
    const enough = this.#tools.isIOS() ? 1 : pieces.length;
    let confirmed = 0;
    let timer: ReturnType<typeof setTimeout>;
    return new Promise((resolve, reject) => {
      const giveUp = () => {
        clearTimeout(timer);
        reject(this.#trouble('norespond'));
      };
      const waitForAnswer = () => {
        clearTimeout(timer);
        timer = setTimeout(giveUp, ANSWER_LIMIT);
      };
      waitForAnswer();
      this.#left.signal.addEventListener('abort', giveUp);
      const writes = pieces.map(async (piece) => {
        await this.#bluetooth.write(this.#UUID, CHANNEL, stringToBytes(piece));
        confirmed++;
        if (confirmed < enough) return waitForAnswer();
        clearTimeout(timer);
        if (confirmed === enough) printed?.();
        resolve();
      });
      Promise.all(writes).catch((error) => {
        clearTimeout(timer);
        const lost = !this.#bluetooth.isConnected(this.#UUID);
        const reason = lost ? new Error(this.#text('messages.lost')) : error;
        // Parts of a label can get lost after it counted as printed.
        if (confirmed < enough) reject(reason);
        else void this.#tell(reason);
      });
    });
  }

  #disconnect(): void {
    this.#bluetooth.disconnect(this.#UUID).catch((error) => log('Printer', error));
  }

  #wait(step: string): void {
    this.#overlays.setwait(this.#text(`wait.${step}`));
  }

  async #tell(error: unknown): Promise<void> {
    log('Printer', error);
    if (this.#left.signal.aborted) return;
    const reason = reasonOfDevice(this.#translate, error);
    const told = error instanceof Trouble || error instanceof NotAllowed;
    await this.#overlays.presentAlert(told ? reason : this.#text('messages.fail') + reason);
  }

  #trouble(key: string, values?: object): Trouble {
    return new Trouble(this.#text(`messages.${key}`, values));
  }

  #text(key: string, values?: object): string {
    return this.#translate.instant(`GENERAL.PRINTER.${key}`, values);
  }
}
