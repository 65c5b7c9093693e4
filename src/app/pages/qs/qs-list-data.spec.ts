import type { TranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../testing/database';
import { A, B } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import type { DbService } from '../../services/db/db.service';
import { markSent } from '../../services/transfer/evaluations/sent-checks';
import { localChecks } from './qs-list-data';

const translate = { instant: (key: string) => key } as unknown as TranslateService;
const TEXTS = { name: '', cat_last: '[]', quest_first: '{}', quest_last: '{}', quest_hide: '[]' };
const CHECK = { ...TEXTS, stufen: '[]', dupname: '[]', variant: '0', objekt_id: 3 };

let db: DbService;
beforeEach(async () => {
  db = testDatabase();
  await insert(db, 'vrk_objekte', { id: 3, kurzname: 'Schule' });
});

it('shows each part that a check has, with its own progress', async () => {
  await insert(
    db,
    'vrk_audits',
    { ...CHECK, id: 1, name: 'gamma', cta: 2, total: 5, variantfk: 4 },
    { ...CHECK, id: 2, name: 'Beta', hide: 1, rb: 9 },
    // a category alone makes no part; neither does the object that the account has lost
    { ...CHECK, id: 3, name: 'alpha', rb: 9, objekt_id: 4 },
  );
  const room = { objekt_id: 3, ctaf: 4, totf: 4, totu: 2 };
  await insert(db, 'vrk_raumbuch_bewertung', { ...room, audit_id: 1 }, { ...room, audit_id: 2 });
  await insert(db, 'vrk_anlagen_bewertungen', { audit_id: 1, totf: 3, totu: 1, typ: 'betrieb' });

  const shown = (await localChecks(db, translate)).map(({ id, typ, progress, lines, more }) => [
    `${id} ${typ} ${progress!.cls} ${progress!.text.replaceAll('\u200b', '')}`,
    lines.find(({ label }) => label === 'GENERAL.FM.object')!.text,
    more?.label,
  ]);
  expect(shown).toEqual([
    ['3 qs rc 0/0', null, undefined],
    ['2 rb gc 4/4/2', 'Schule', undefined],
    ['1 qs yc 2/5', 'Schule', 'QS.questionnaire'],
    ['1 tb rc 0/3/1', 'Schule', undefined],
    ['1 rb gc 4/4/2', 'Schule', undefined],
  ]);
});

it.each([
  ['was made here', {}, { ticked: true, opened: true, deleted: true }, ''],
  ['came from the server', { id: 7, online_id: 7 }, { ticked: true, opened: true }, ''],
  ['belongs to an activity', { akt_id: 8 }, {}, 'CHECK.LIST.ofactivity'],
  ['had one that is gone', { akt_id: 9 }, { ticked: true, opened: true, deleted: true }, ''],
  ['lacks a photo', { fail: 1 }, { opened: true, deleted: true }, 'QS.LIST.uncomplete'],
  ['lacks one in a duplicate', { dup: 1 }, { opened: true, deleted: true }, 'QS.LIST.uncomplete'],
  ['went up half', { fail: 1, sent: true }, { ticked: true }, 'CHECK.LIST.sent'],
])('lets nothing be done in vain with a check that %s', async (_, given, can, note) => {
  const { fail = 0, dup = 0, sent = false, ...check } = given as Record<string, number | boolean>;
  await insert(db, 'vrk_aktivitaeten', { akt_id: 8, akt_name: 'Prüfung' });
  await insert(db, 'vrk_audits', { ...CHECK, id: A, variantfk: 4, ...check });
  const auditid = Number(check['id'] ?? A);
  await insert(db, 'vrk_raumbuch_bewertung', { audit_id: auditid, objekt_id: 3 });
  await insert(db, 'vrk_audit_questions', { auditid, fail: Number(fail), bemerkung: '' });
  const dupRow = { aid: auditid, fail: Number(dup), bemerkung: '' };
  await insert(db, 'vrk_audit_questions_dup', dupRow);
  // another check's answers don't matter
  await insert(db, 'vrk_audit_questions', { auditid: B, fail: 1, bemerkung: '' });
  if (sent) await db.querybatch([markSent('servicecheck', [{ altID: A, neuID: 50 }])]);

  const [general, rooms] = await localChecks(db, translate);
  for (const { fixed, closed, online_id } of [general, rooms])
    expect({ ticked: !fixed, opened: !closed, deleted: !closed && !online_id }).toEqual({
      ticked: false,
      opened: false,
      deleted: false,
      ...can,
    });
  expect(!!general.more).toBe(!general.closed);
  const notes = general.lines.filter(({ label, text }) => !label && text);
  expect(notes.map(({ text }) => text).join()).toBe(note);
});

it('says in which categories a photo or a remark is missing', async () => {
  await insert(db, 'vrk_audits', { ...CHECK, id: 1 });
  await insert(
    db,
    'vrk_categories',
    { id: 5, name: 'Personal' },
    { id: 6, name: 'Nachweise' },
    { id: 7, name: 'Winterdienst' },
  );
  await insert(db, 'vrk_questions', { id: 50, ref: 5 }, { id: 51, ref: 5 }, { id: 70, ref: 7 });
  const answer = { auditid: 1, bemerkung: '' };
  await insert(
    db,
    'vrk_audit_questions',
    { ...answer, questid: 50, fail: 1 },
    { ...answer, questid: 51, fail: 1 },
    { ...answer, questid: 70 },
  );
  await insert(db, 'vrk_audit_questions_dup_cat', { id: 9, aid: 1, ref: 6, name: 'Nacht' });
  const copy = { aid: 1, kid: 6, komponente: 9, bemerkung: '' };
  await insert(db, 'vrk_audit_questions_dup', { ...copy, qid: 60, fail: 1 });
  const [{ lines }] = await localChecks(db, translate);
  const { text } = lines.find(({ label }) => label === 'QS.lacks')!;
  expect(text!.split(', ').sort()).toEqual(['Nachweise [Nacht]', 'Personal']);
});
