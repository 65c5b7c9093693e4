import { inject } from '@angular/core';
import type { Route, Routes } from '@angular/router';

import { mayLeave } from './services/back/may-leave';
import type { ModuleLink } from './services/modules/catalogue';
import { ModuleStart } from './services/start/module-start.service';

/** Modules show what the start loads; a browser can open any of them first. */
const started = () => inject(ModuleStart).started.then(() => true);

type Pages = Readonly<Record<string, Route['loadComponent']>>;

/** The list of each module in the catalogue. */
const LISTS = {
  AnListePage: () => import('./pages/anlagen/an-list.page').then((m) => m.AnListePage),
  RListePage: () => import('./pages/raeume/r-list.page').then((m) => m.RListePage),
  EnListePage: () => import('./pages/en/en-list.page').then((m) => m.EnListePage),
  EqListePage: () => import('./pages/eq/eq-list.page').then((m) => m.EqListePage),
  ScListePage: () => import('./pages/schluessel/sc-list.page').then((m) => m.ScListePage),
  IListePage: () => import('./pages/inventur/inventur-list.page').then((m) => m.InventurListePage),
  MstStoPage: () => import('./pages/mst/sto/sto-list.page').then((m) => m.MstStoPage),
  MstMglPage: () => import('./pages/mst/mgl/mgl-list.page').then((m) => m.MstMglPage),
  MstTicketPage: () => import('./pages/mst/ticket/ticket-list.page').then((m) => m.MstTicketPage),
  DaObjektePage: () => import('./pages/da/daobjekte/daobjekte.page').then((m) => m.DaobjektePage),
  DaGebaeudePage: () =>
    import('./pages/da/dagebaeude/dagebaeude.page').then((m) => m.DagebaeudePage),
  DaRaumePage: () => import('./pages/da/daraume/daraume.page').then((m) => m.DaraumePage),
  DaAnlagenPage: () => import('./pages/da/daanlagen/daanlagen.page').then((m) => m.DaanlagenPage),
  QcListePage: () => import('./pages/qc/qc-list.page').then((m) => m.QcListePage),
  AktListePage: () => import('./pages/akt/akt-list.page').then((m) => m.AktListePage),
  QsListePage: () => import('./pages/qs/qs-list.page').then((m) => m.QsListePage),
  MnListePage: () => import('./pages/mst/mn/mn-list.page').then((m) => m.MnListePage),
  ZbListePage: () => import('./pages/zb/zb-list.page').then((m) => m.ZbListePage),
} satisfies Pages & Record<ModuleLink, unknown>;

/** What opens from a list and has an address of its own. */
const BELOW: Pages = {
  'AktListePage/AktMenuEditPage': () =>
    import('./pages/akt/task/task.page').then((m) => m.AktEditPage),
  'QsListePage/QsMenuBewertungPage': () =>
    import('./pages/qs/qs-bewertung.page').then((m) => m.QsBewertungPage),
  'QsListePage/QsMenuFragenkatalogPage': () =>
    import('./pages/qs/qs-fragenkatalog.page').then((m) => m.QsFragenkatalogPage),
  'QsListePage/QsMenuRbewertungPage': () =>
    import('./pages/qs/ratings/qs-rbewertung.page').then((m) => m.QsRbewertungPage),
  'QsListePage/QsMenuTbewertungPage': () =>
    import('./pages/qs/ratings/qs-tbewertung.page').then((m) => m.QsTbewertungPage),
  'QcListePage/QcMenuSbewertungPage': () =>
    import('./pages/qc/qc-sbewertung.page').then((m) => m.QcSbewertungPage),
  'QcListePage/QcMenuNbewertungPage': () =>
    import('./pages/qc/qc-nbewertung.page').then((m) => m.QcNbewertungPage),
  'ZbListePage/ZbMenuNbewertungPage': () =>
    import('./pages/zb/zb-bewertung.page').then((m) => m.ZbBewertungPage),
};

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
          {
            path: 'notifications',
            canActivate: [started],
            loadComponent: () =>
              import('./pages/home/notifications/notifications.page').then(
                (m) => m.NotificationsPage,
              ),
          },
          {
            path: 'account',
            loadComponent: () =>
              import('./pages/home/account/account.page').then((m) => m.AccountPage),
          },
          { path: '', pathMatch: 'full', redirectTo: '/tabs/home' },
        ],
      },
      { path: '', pathMatch: 'full', redirectTo: '/tabs/home' },
      { path: 'home', pathMatch: 'full', redirectTo: '/tabs/home' },
      { path: 'notifications', pathMatch: 'full', redirectTo: '/tabs/notifications' },
    ],
  },
  ...Object.entries({ ...LISTS, ...BELOW }).map(([path, loadComponent]) => ({
    path,
    loadComponent,
    canActivate: [started],
    canDeactivate: [mayLeave],
  })),
];
