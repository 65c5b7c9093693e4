import { DestroyRef, Directive, ElementRef, inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

/** How Ionic names its parts, and the keys of our names. */
const NAMES: Readonly<Record<string, string>> = {
  'search text': 'GENERAL.BUTTONS.search',
  reset: 'GENERAL.BUTTONS.clear',
  'Previous month': 'HELPERS.CALENDAR.previous',
  'Next month': 'HELPERS.CALENDAR.next',
  'Show year picker': 'HELPERS.CALENDAR.choosemonth',
  'Hide year picker': 'HELPERS.CALENDAR.chooseday',
  'Select a month': 'HELPERS.CALENDAR.month',
  'Select a year': 'HELPERS.CALENDAR.year',
  'Select an hour': 'HELPERS.CALENDAR.hour',
  'Select a minute': 'HELPERS.CALENDAR.minute',
  Today: 'HELPERS.CALENDAR.today',
};
/** The name of a day is "Today, " and its date. */
const OWN_NAME = new RegExp(`^(${Object.keys(NAMES).join('|')})(?=,|$)`);

/**
 * Ionic names parts of its components for screen readers by itself, always in English. They get names
 * in the language of the screen, again whenever it has written its own.
 */
@Directive({ selector: 'ion-datetime, ion-searchbar' })
export class IonicNamesDirective {
  constructor() {
    const host: HTMLElement = inject(ElementRef).nativeElement;
    const translate = inject(TranslateService);
    const root = host.shadowRoot ?? host;
    const rename = (within: ParentNode) => {
      for (const part of within.querySelectorAll('[aria-label], ion-button')) {
        const name = part.getAttribute('aria-label') ?? '';
        const ours = name.replace(OWN_NAME, (own) => translate.instant(NAMES[own]));
        if (ours !== name) part.setAttribute('aria-label', ours);
        // Ionic's buttons hand their name on to a part inside them.
        if (part.shadowRoot) rename(part.shadowRoot);
      }
    };
    // A frame later: parts that are still being made don't notice a new name.
    const observer = new MutationObserver(() => requestAnimationFrame(() => rename(root)));
    observer.observe(root, { subtree: true, childList: true, attributeFilter: ['aria-label'] });
    inject(DestroyRef).onDestroy(() => observer.disconnect());
  }
}
