import { TestBed } from '@angular/core/testing';
import { BehaviorSubject } from 'rxjs';

import { CloudSignIn, type CloudUser } from '../../platform/cloud-sign-in';
import { Store } from '../../platform/store';
import { CloudAccount } from './cloud';

it('keeps the newest ID token, and none that comes after the sign-out', async () => {
  const user = new BehaviorSubject<CloudUser | null>(null);
  const signOut = async () => user.next(null);
  TestBed.configureTestingModule({
    providers: [{ provide: CloudSignIn, useValue: { user, signOut } }],
  });
  const account = TestBed.inject(CloudAccount);
  const store = TestBed.inject(Store);
  account.chargeToken();
  user.next({ getIdToken: async () => 'first' });
  await vi.waitFor(() => expect(store.get('token2')).toBe('first'));

  let answer = (_token: string) => {};
  user.next({ getIdToken: () => new Promise((resolve) => (answer = resolve)) });
  await account.signOut();
  answer('late');
  await new Promise((resolve) => setTimeout(resolve));
  expect(store.get('token2')).toBe('');
});
