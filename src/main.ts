import { enableProdMode } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';

import { AppComponent } from './app/app.component';
import { appConfig } from './app/app.config';
import { guardDoubleTaps } from './app/platform/double-tap';
import { keepApp } from './app/platform/kept-app';
import { watchKeyboard } from './app/platform/keyboard';
import { environment } from './environments/environment';

if (environment.production) enableProdMode();
guardDoubleTaps();
watchKeyboard();

bootstrapApplication(AppComponent, appConfig).then(keepApp, (error: unknown) => {
  console.error(error);
  // Nothing is there that could translate, so both languages stand here.
  const notice = document.createElement('p');
  notice.className = 'empty';
  notice.textContent =
    'Die App kann nicht starten. Bitte laden Sie die Seite neu. · ' +
    `The app cannot start. Please reload the page. (${error instanceof Error ? error.message : error})`;
  document.body.replaceChildren(notice);
});
