import { TestBed } from '@angular/core/testing';
import { ReplaySubject, Subject } from 'rxjs';

import { Push } from '../../platform/push';
import { Store } from '../../platform/store';
import { FcmService } from './fcm.service';

it.each([
  { permission: 'granted', answer: 'denied', stored: 'token 1' },
  { permission: 'prompt', answer: 'granted', stored: 'token 1' },
  { permission: 'prompt', answer: 'denied', stored: null },
  { permission: 'denied', answer: 'granted', stored: null },
])('$permission, then $answer: $stored', async ({ permission, answer, stored }) => {
  const token = new ReplaySubject<string>(1);
  const push = {
    available: true,
    token,
    registrationError: new Subject(),
    received: new Subject(),
    tapped: new Subject(),
    permission: async () => permission,
    requestPermission: async () => answer,
    register: async () => token.next('token 1'),
  };
  TestBed.configureTestingModule({ providers: [{ provide: Push, useValue: push }] });
  const service = TestBed.inject(FcmService);

  const registration = service.registerNotifications().then(() => service.addListeners());
  if (stored) await registration;
  else await expect(registration).rejects.toThrow('User denied permissions!');
  expect(TestBed.inject(Store).get('pi')).toBe(stored);
});
