import { LocationStrategy, registerLocaleData } from '@angular/common';
import localeDe from '@angular/common/locales/de';
import {
  type ApplicationConfig,
  ErrorHandler,
  inject,
  LOCALE_ID,
  provideAppInitializer,
  provideBrowserGlobalErrorListeners,
  provideZonelessChangeDetection,
} from '@angular/core';
import {
  type NavigationError,
  provideRouter,
  RedirectCommand,
  Router,
  RouteReuseStrategy,
  withComponentInputBinding,
  withNavigationErrorHandler,
  withPreloading,
} from '@angular/router';
import { IonicRouteStrategy, mdTransitionAnimation, provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { AppErrorHandler } from './app.error-handler';
import { routes } from './app.routes';
import { keyboardCovers } from './platform/keyboard';
import { Store } from './platform/store';
import { BrowserHistory } from './services/back/browser-history';
import { LanguageService } from './services/language/language.service';
import { PagesInTurn } from './services/start/pages-in-turn';

registerLocaleData(localeDe);

/** An address that leads nowhere must not leave the window empty; later on the page just stays. */
function startAtHome({ url }: NavigationError): RedirectCommand | undefined {
  const router = inject(Router);
  const isStart = !router.navigated && url !== '/';
  return isStart ? new RedirectCommand(router.parseUrl('/')) : undefined;
}

export const appConfig: ApplicationConfig = {
  providers: [
    provideZonelessChangeDetection(),
    provideBrowserGlobalErrorListeners(),
    { provide: ErrorHandler, useClass: AppErrorHandler },
    { provide: LOCALE_ID, useValue: 'de-DE' },
    { provide: LocationStrategy, useExisting: BrowserHistory },
    provideRouter(
      routes,
      withComponentInputBinding(),
      withNavigationErrorHandler(startAtHome),
      withPreloading(PagesInTurn),
    ),
    provideIonicAngular({
      mode: 'md',
      // until it ends, a page takes no tap
      navAnimation: (page, how) => mdTransitionAnimation(page, { ...how, duration: 100 }),
      useSetInputAPI: true,
      // It knows no bars of the app. Where the page makes room for the keyboard, `watchKeyboard` scrolls.
      scrollAssist: keyboardCovers,
    }),
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    provideTranslateService(),
    provideAppInitializer(async () => {
      const store = inject(Store);
      const language = inject(LanguageService);
      await store.load();
      await language.setInitialAppLanguage();
    }),
  ],
};
