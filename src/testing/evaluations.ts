import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../server/server';
import { DbService } from '../app/services/db/db.service';
import { OverlaysService } from '../app/services/screen/overlays.service';
import { answering } from './answers';
import { downloadPlaces, downloadQuestions } from './downloaded';
import { signedIn } from './server';
import { listening } from './told';

export interface EvaluationTransfer {
  readonly server: TrialServer;
  readonly db: DbService;
  /** What the user was asked, who agrees to everything and takes the first of several answers, and told. */
  readonly asked: string[];
  readonly told: string[];
}

/** For tests that send and fetch evaluations: the places and questions of the server are here. */
export async function evaluationTransfer(): Promise<EvaluationTransfer> {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  const server = await signedIn();
  const db = TestBed.inject(DbService);
  const [asked, told]: string[][] = [[], []];
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'confirm').mockImplementation(async (text) => asked.push(text) > 0);
  vi.spyOn(overlays, 'choose').mockImplementation(async (text) => asked.push(text) * 0);
  listening(told);
  answering(undefined, asked);
  await downloadPlaces(server, db);
  await downloadQuestions(server, db);
  return { server, db, asked, told };
}

/** What this user keeps from others on the server, but for places: "qc 7". */
export function locked(server: TrialServer): string[] {
  const locks = server.rows('server_locks' as never) as unknown as {
    readonly kind: string;
    readonly record_id: number;
    readonly user_id: number;
  }[];
  return locks
    .filter(({ kind, user_id }) => user_id === 1 && !['raeume', 'anlagen'].includes(kind))
    .map(({ kind, record_id }) => `${kind} ${record_id}`);
}
