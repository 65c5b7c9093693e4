import type { Route, Routes } from '@angular/router';

import { MODULE_GROUPS } from './services/modules/catalogue';

/** `data` reaches the page as its inputs. */
function notBuilt(path: string, data: { title: string; page?: string }): Route {
  return {
    path,
    data,
    loadComponent: () => import('./pages/home/not-built.page').then((m) => m.NotBuiltPage),
  };
}

export const routes: Routes = [
  {
    path: '',
    children: [
      {
        path: 'tabs',
        loadComponent: () => import('./pages/home/tabs.page').then((m) => m.TabsPage),
        children: [
          {
            path: 'home',
            loadComponent: () => import('./pages/home/home.page').then((m) => m.HomePage),
          },
          notBuilt('notifications', { title: 'HOME.TABS.tab2' }),
          notBuilt('account', { title: 'HOME.TABS.tab3' }),
          { path: '', pathMatch: 'full', redirectTo: '/tabs/home' },
        ],
      },
      { path: '', pathMatch: 'full', redirectTo: '/tabs/home' },
      { path: 'home', pathMatch: 'full', redirectTo: '/tabs/home' },
      { path: 'notifications', pathMatch: 'full', redirectTo: '/tabs/notifications' },
    ],
  },
  // A module that is built has its own entry above these.
  ...MODULE_GROUPS.flatMap(({ module }) =>
    module.map(({ link, name }) => notBuilt(link, { title: name, page: link })),
  ),
];
