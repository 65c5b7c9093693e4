import { inject } from '@angular/core';
import type { Routes } from '@angular/router';

import { mayLeave } from './services/back/may-leave';
import { ModuleStart } from './services/start/module-start.service';

/** Modules show what the start loads; a browser can open any of them first. */
const started = () => inject(ModuleStart).started.then(() => true);

const modules: Routes = [
  {
    path: 'AnListePage',
    canActivate: [started],
    loadComponent: () => import('./pages/anlagen/an-list.page').then((m) => m.AnListePage),
  },
  {
    path: 'RListePage',
    canActivate: [started],
    loadComponent: () => import('./pages/raeume/r-list.page').then((m) => m.RListePage),
  },
  {
    path: 'EnListePage',
    canActivate: [started],
    loadComponent: () => import('./pages/en/en-list.page').then((m) => m.EnListePage),
  },
  {
    path: 'EqListePage',
    canActivate: [started],
    loadComponent: () => import('./pages/eq/eq-list.page').then((m) => m.EqListePage),
  },
  {
    path: 'ScListePage',
    canActivate: [started],
    loadComponent: () => import('./pages/schluessel/sc-list.page').then((m) => m.ScListePage),
  },
  {
    path: 'IListePage',
    canActivate: [started],
    loadComponent: () =>
      import('./pages/inventur/inventur-list.page').then((m) => m.InventurListePage),
  },
  {
    path: 'MstStoPage',
    canActivate: [started],
    loadComponent: () => import('./pages/mst/sto/sto-list.page').then((m) => m.MstStoPage),
  },
  {
    path: 'MstMglPage',
    canActivate: [started],
    loadComponent: () => import('./pages/mst/mgl/mgl-list.page').then((m) => m.MstMglPage),
  },
  {
    path: 'MstTicketPage',
    canActivate: [started],
    loadComponent: () => import('./pages/mst/ticket/ticket-list.page').then((m) => m.MstTicketPage),
  },
  {
    path: 'DaObjektePage',
    canActivate: [started],
    loadComponent: () => import('./pages/da/daobjekte/daobjekte.page').then((m) => m.DaobjektePage),
  },
  {
    path: 'DaGebaeudePage',
    canActivate: [started],
    loadComponent: () =>
      import('./pages/da/dagebaeude/dagebaeude.page').then((m) => m.DagebaeudePage),
  },
  {
    path: 'DaRaumePage',
    canActivate: [started],
    loadComponent: () => import('./pages/da/daraume/daraume.page').then((m) => m.DaraumePage),
  },
  {
    path: 'DaAnlagenPage',
    canActivate: [started],
    loadComponent: () => import('./pages/da/daanlagen/daanlagen.page').then((m) => m.DaanlagenPage),
  },
  {
    path: 'QcListePage',
    canActivate: [started],
    loadComponent: () => import('./pages/qc/qc-list.page').then((m) => m.QcListePage),
  },
  {
    path: 'AktListePage',
    canActivate: [started],
    loadComponent: () => import('./pages/akt/akt-list.page').then((m) => m.AktListePage),
  },
  {
    path: 'AktListePage/AktMenuEditPage',
    canActivate: [started],
    loadComponent: () => import('./pages/akt/task/task.page').then((m) => m.AktEditPage),
  },
  {
    path: 'QsListePage',
    canActivate: [started],
    loadComponent: () => import('./pages/qs/qs-list.page').then((m) => m.QsListePage),
  },
  {
    path: 'QsListePage/QsMenuBewertungPage',
    canActivate: [started],
    loadComponent: () => import('./pages/qs/qs-bewertung.page').then((m) => m.QsBewertungPage),
  },
  {
    path: 'QsListePage/QsMenuFragenkatalogPage',
    canActivate: [started],
    loadComponent: () =>
      import('./pages/qs/qs-fragenkatalog.page').then((m) => m.QsFragenkatalogPage),
  },
  {
    path: 'QsListePage/QsMenuRbewertungPage',
    canActivate: [started],
    loadComponent: () =>
      import('./pages/qs/ratings/qs-rbewertung.page').then((m) => m.QsRbewertungPage),
  },
  {
    path: 'QsListePage/QsMenuTbewertungPage',
    canActivate: [started],
    loadComponent: () =>
      import('./pages/qs/ratings/qs-tbewertung.page').then((m) => m.QsTbewertungPage),
  },
  {
    path: 'QcListePage/QcMenuSbewertungPage',
    canActivate: [started],
    loadComponent: () => import('./pages/qc/qc-sbewertung.page').then((m) => m.QcSbewertungPage),
  },
  {
    path: 'QcListePage/QcMenuNbewertungPage',
    canActivate: [started],
    loadComponent: () => import('./pages/qc/qc-nbewertung.page').then((m) => m.QcNbewertungPage),
  },
  {
    path: 'MnListePage',
    canActivate: [started],
    loadComponent: () => import('./pages/mst/mn/mn-list.page').then((m) => m.MnListePage),
  },
  {
    path: 'ZbListePage',
    canActivate: [started],
    loadComponent: () => import('./pages/zb/zb-list.page').then((m) => m.ZbListePage),
  },
  {
    path: 'ZbListePage/ZbMenuNbewertungPage',
    canActivate: [started],
    loadComponent: () => import('./pages/zb/zb-bewertung.page').then((m) => m.ZbBewertungPage),
  },
];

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
  ...modules.map((route) => ({ ...route, canDeactivate: [mayLeave] })),
];
