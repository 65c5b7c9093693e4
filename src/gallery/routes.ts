import type { Routes } from '@angular/router';

/** The parts in their states, in place of the app's pages: `ng serve --configuration gallery`. */
export const routes: Routes = [
  { path: '', loadComponent: () => import('./gallery.page').then((m) => m.GalleryPage) },
  {
    path: 'dialog',
    title: 'Dialogs and popovers',
    loadComponent: () => import('./dialog.gallery').then((m) => m.DialogGallery),
  },
  {
    path: 'fields',
    title: 'Dates, signature, small lists',
    loadComponent: () => import('./fields.gallery').then((m) => m.FieldsGallery),
  },
  {
    path: 'select',
    title: 'Selects',
    loadComponent: () => import('./select.gallery').then((m) => m.SelectGallery),
  },
  {
    path: 'spez',
    title: 'User-defined fields',
    loadComponent: () => import('./spez.gallery').then((m) => m.SpezGallery),
  },
  {
    path: 'camera',
    title: 'Photos',
    loadComponent: () => import('./camera.gallery').then((m) => m.CameraGallery),
  },
  {
    path: 'aktinfo',
    title: 'Details of an activity',
    loadComponent: () => import('./aktinfo.gallery').then((m) => m.AktinfoGallery),
  },
  {
    path: 'list',
    title: 'List page',
    loadComponent: () => import('./list.gallery').then((m) => m.ListGallery),
  },
  {
    path: 'download',
    title: 'Search on the server',
    loadComponent: () => import('./download.gallery').then((m) => m.DownloadGallery),
  },
  {
    path: 'fragen',
    title: 'Questions, categories, tips',
    loadComponent: () => import('./fragen.gallery').then((m) => m.FragenGallery),
  },
  {
    path: 'places',
    title: 'New and chosen rooms, installations',
    loadComponent: () => import('./places.gallery').then((m) => m.PlacesGallery),
  },
  {
    path: 'auswahlhelper',
    title: 'Element of a new fault, defect or ticket',
    loadComponent: () => import('./auswahlhelper.gallery').then((m) => m.AuswahlhelperGallery),
  },
  {
    path: 'codes',
    title: 'Codes and labels',
    loadComponent: () => import('./codes.gallery').then((m) => m.CodesGallery),
  },
  {
    path: 'forms',
    title: 'Forms of data collection',
    loadComponent: () => import('./forms.gallery').then((m) => m.FormsGallery),
  },
  {
    path: 'faults',
    title: 'Form of a fault, quick entry',
    loadComponent: () => import('./faults.gallery').then((m) => m.FaultsGallery),
  },
  {
    path: 'measure-list',
    title: 'Measures of an evaluation',
    loadComponent: () => import('./measure-list.gallery').then((m) => m.MeasureListGallery),
  },
  {
    path: 'MnListePage',
    title: 'List of measures',
    loadComponent: () => import('../app/pages/mst/mn/mn-list.page').then((m) => m.MnListePage),
  },
  { path: 'home', redirectTo: '' },
];
