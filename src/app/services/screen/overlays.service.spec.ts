import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { SharedService } from '../state/shared.service';
import { ToolsService } from '../state/tools.service';
import { OverlaysService } from './overlays.service';

function setUp() {
  TestBed.configureTestingModule({
    providers: [provideIonicAngular(), provideTranslateService()],
  });
  const uploads: boolean[] = [];
  TestBed.inject(ToolsService).inUpload.subscribe((value) => uploads.push(value));
  const shown = () => {
    TestBed.tick();
    return document.querySelector('app-wait-overlay')!.textContent.trim();
  };
  return { overlays: TestBed.inject(OverlaysService), uploads, shown };
}

it('leaves nothing on screen, however requests and closings overtake each other', () => {
  const { overlays, shown } = setUp();
  overlays.stopwait();
  overlays.dowait();
  overlays.stopwait();
  overlays.dowait();
  overlays.dowait();
  expect(shown()).toBe('GENERAL.ALERTS.wait');
  overlays.setwait('Drucker <b>1</b>');
  expect(shown()).toBe('Drucker 1');
  overlays.stopwait();
  expect(shown()).toBe('');
  overlays.setwait('late');
  expect(shown()).toBe('');
});

it('ends the upload when the progress overlay closes, not when something waits above it', () => {
  const { overlays, uploads, shown } = setUp();
  overlays.dowaitprogress();
  TestBed.inject(ToolsService).inUpload.next(true);
  overlays.dowait();
  expect(overlays.stepBack()).toBe(true);
  overlays.stopwait();
  const shared = TestBed.inject(SharedService);
  shared.textSubject.next('Haus 1');
  shared.settasks(3);
  shared.setstep(2);
  shared.bilderProzent.set(20);
  expect(shown()).toMatch(/^Haus 1 *20% GENERAL.ALERTS.uploaded$/);
  const bars = [...document.querySelectorAll('app-wait-overlay progress')];
  expect(bars.map((bar) => bar.getAttribute('value'))).toEqual(['66', '20']);
  expect(uploads).toEqual([false, true]);
  document.querySelector<HTMLElement>('app-wait-overlay .backdrop')!.click();
  expect(shown()).toBe('');
  expect(uploads).toEqual([false, true, false]);
});

it('lets nothing be pressed below it, from the first moment on', async () => {
  const app = document.body.appendChild(document.createElement('ion-app'));
  const button = app.appendChild(document.createElement('button'));
  const pressed = vi.fn();
  button.addEventListener('click', pressed);
  const { overlays, shown } = setUp();
  overlays.dowait();
  button.click();
  expect(pressed).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(app.hasAttribute('inert')).toBe(true));
  overlays.stopwait();
  shown();
  expect(app.hasAttribute('inert')).toBe(false);
  button.click();
  expect(pressed).toHaveBeenCalledOnce();
  app.remove();
});

it('says why something could not be stored, and frees the screen', async () => {
  const { overlays, shown } = setUp();
  const told = vi.spyOn(overlays, 'presentAlert').mockResolvedValue();
  expect(await overlays.storing(async () => shown())).toBe(true);
  expect(told).not.toHaveBeenCalled();
  expect(await overlays.storing(() => Promise.reject(new Error('disk <full>')))).toBe(false);
  expect(told).toHaveBeenCalledWith('GENERAL.ALERTS.nosave: disk &lt;full&gt;');
  expect(shown()).toBe('');
});
