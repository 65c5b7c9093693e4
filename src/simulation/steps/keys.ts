import { TestBed } from '@angular/core/testing';

import { KeyCalls } from '../../app/pages/schluessel/key-calls.service';
import { KeyDesk } from '../../app/pages/schluessel/key-desk.service';
import { newIssue } from '../../app/pages/schluessel/key-move';
import { AUSGABE } from '../../app/pages/schluessel/keys';
import { OverlaysService } from '../../app/services/screen/overlays.service';
import type { Device } from '../device';
import type { Simulation, Step } from '../simulation';

/** A key that the user gives out, told apart by his remark. */
export interface Issue {
  readonly remark: string;
  readonly device: Device;
  key: number;
  saved?: boolean;
  declined?: boolean;
}

export const issuedThere = (sim: Simulation, { remark }: Issue): number =>
  sim.net.rows('SELECT 1 FROM server_key_moves WHERE instr(form, ?)', `${remark}"`).length;

/** Gives one out, or tries again after an unclear answer: he sees who has it by now. */
export const issueKey: Step = async (sim) => {
  const { device, issues, random } = sim;
  let issue = issues.find((each) => each.device === device && !each.saved && !each.declined);
  if (!issue) issues.push((issue = { remark: `key${issues.length + 1}`, device, key: 0 }));
  await sim.survives(async () => {
    const filter = { filter_objekt_id: 1, filter_schliessung_id: 0, filter_name: '' };
    const asked = { ...filter, istausgabe: AUSGABE, istschluessel: 1 } as const;
    const keys = await TestBed.inject(KeyCalls)
      .getSchluessel(asked)
      .catch(() => []);
    const free = (keys || []).filter(({ max, reserved }) => max > 0 && !reserved.id);
    const same = free.find(({ id }) => id === issue.key);
    // of one that is gone he sees who has it
    if (issue.key && !same && issuedThere(sim, issue)) return void (issue.saved = true);
    const key = same ?? free.at(random.below(free.length));
    if (!key) return;
    issue.key = key.id;
    const overlays = TestBed.inject(OverlaysService);
    const { confirm } = overlays;
    overlays.confirm = async () => !issuedThere(sim, issue);
    const now = { user: device.userId, datetime: new Date().toISOString() };
    const start = { istausgabe: AUSGABE, ...now } as const;
    const holder = { id: 'i_3', name: '' };
    const move = { ...newIssue(key, start), holder, anmerkung: issue.remark };
    const outcome = await TestBed.inject(KeyDesk).save(key, move);
    overlays.confirm = confirm;
    sim.note(`  issues key ${key.id}, ${issue.remark}: ${outcome}`);
    issue.saved = outcome === 'saved' || issuedThere(sim, issue) > 0;
    issue.declined = outcome === 'declined';
  });
};
