import { computed, Directive, inject, type OnInit, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DialogRef } from '../../../components/dialog/dialog-ref';
import { DbService } from '../../../services/db/db.service';
import { escapeText } from '../../../services/formats/text';
import { LanguageService } from '../../../services/language/language.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ConfigurationService } from '../../../services/state/configuration.service';
import { type Objekt, SharedService } from '../../../services/state/shared.service';
import type { Template } from './templates';
import type { Variant } from './variants';

/** What the dialogs share that make a check. They close with what opens it, or with nothing. */
@Directive()
export abstract class CheckDialog<Created> implements OnInit {
  readonly dialog = inject<DialogRef<Created>>(DialogRef);
  protected readonly db = inject(DbService);
  protected readonly overlays = inject(OverlaysService);
  private readonly configuration = inject(ConfigurationService);
  private readonly language = inject(LanguageService);
  private readonly shared = inject(SharedService);
  private readonly translate = inject(TranslateService);

  /** What its own texts are called among those of dialogs. */
  protected abstract readonly texts: string;
  /** Such checks are enabled for the object. */
  protected abstract isEnabled(objekt: Objekt): boolean;
  protected abstract loadChoices(): Promise<void>;
  /** What has to be entered, by the keys of its names. */
  protected abstract needed(): Readonly<Record<string, unknown>>;
  /** Completes with nothing when the check isn't stored; the user knows why. */
  protected abstract create(): Promise<Created | undefined>;

  protected readonly templates = signal<readonly Template[] | undefined>(undefined);
  protected readonly variante = signal<readonly Variant[]>([]);
  protected readonly objekte = computed(() =>
    this.shared
      .objekte()
      .filter((objekt) => this.isEnabled(objekt))
      .map(({ id, kurzname }) => ({ id, name: kurzname ?? '' })),
  );

  /** What the office has to allow first. */
  protected readonly locked = computed(() => {
    if (!this.objekte().length) return `MODALS.${this.texts}.noobjects`;
    return this.templates()?.length === 0 ? `MODALS.${this.texts}.notemplates` : '';
  });
  protected readonly missing = computed(() =>
    Object.entries(this.needed())
      .flatMap(([key, value]) => (value ? [] : this.text(key)))
      .join(', '),
  );
  private saving = false;

  async ngOnInit(): Promise<void> {
    try {
      await this.loadChoices();
    } catch (error) {
      await this.overlays.presentAlert(escapeText(error));
    }
  }

  protected async closeModal(): Promise<void> {
    if (this.saving) return;
    this.saving = true;
    const created = await this.create().finally(() => (this.saving = false));
    if (created !== undefined) this.dialog.close(created);
  }

  protected value(key: string): string {
    return this.configuration.getConfvalue(key);
  }

  protected number(key: string): number {
    return Number(this.value(key)) || 0;
  }

  protected text(key: string): string {
    this.language.selected();
    return this.translate.instant(key);
  }
}
