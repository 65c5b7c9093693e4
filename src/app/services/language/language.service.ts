import { inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';

import { Store } from '../../platform/store';

export interface Language {
  text: string;
  value: string;
  img: string;
}

@Injectable({ providedIn: 'root' })
export class LanguageService {
  readonly #translate = inject(TranslateService);
  readonly #store = inject(Store);

  /** Code of the current language. */
  readonly selected = signal('');

  getLanguages(): Language[] {
    return [
      { text: 'English', value: 'en', img: 'assets/imgs/en.png' },
      { text: 'German', value: 'de', img: 'assets/imgs/de.png' },
    ];
  }

  /** Ends when the texts are there, so that no page shows bare keys. */
  async setInitialAppLanguage(): Promise<void> {
    const device = this.#translate.getBrowserLang();
    // There is no table for, say, French: English answers in its place.
    const offered = this.getLanguages().some(({ value }) => value === device);
    this.#translate.setFallbackLang(offered && device ? device : 'en');
    await this.setLanguage(this.#store.get('LANG') || 'de');
  }

  async setLanguage(code: string): Promise<void> {
    await firstValueFrom(this.#translate.use(code));
    this.selected.set(code);
    document.documentElement.lang = code;
    await this.#store.set('LANG', code);
  }
}
