import { inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import de from '../../../assets/i18n/de.json';
import en from '../../../assets/i18n/en.json';
import { Store } from '../../platform/store';

interface Language {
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

  constructor() {
    // They come with the code: of a table that is still to be fetched, pages may have only the keys.
    this.#translate.setTranslation('de', de);
    this.#translate.setTranslation('en', en);
  }

  getLanguages(): Language[] {
    return [
      { text: 'English', value: 'en', img: 'assets/imgs/en.png' },
      { text: 'German', value: 'de', img: 'assets/imgs/de.png' },
    ];
  }

  async setInitialAppLanguage(): Promise<void> {
    const device = this.#translate.getBrowserLang();
    // There is no table for, say, French: English answers in its place.
    const offered = this.getLanguages().some(({ value }) => value === device);
    this.#translate.setFallbackLang(offered && device ? device : 'en');
    await this.setLanguage(this.#store.get('LANG') || 'de');
  }

  async setLanguage(code: string): Promise<void> {
    this.#translate.use(code);
    this.selected.set(code);
    document.documentElement.lang = code;
    await this.#store.set('LANG', code);
  }
}
