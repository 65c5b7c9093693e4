import { account } from './account.ts';
import { backups } from './backups.ts';
import { activities } from './activities.ts';
import { activityUpload } from './activity-upload.ts';
import { assessments } from './assessments.ts';
import type { Call } from './call.ts';
import { documents } from './documents.ts';
import { equipment } from './equipment.ts';
import { equipmentActivities } from './equipment-activities.ts';
import { history } from './history.ts';
import { inventories } from './inventories.ts';
import { keyMoves } from './key-moves.ts';
import { keys } from './keys.ts';
import { locks } from './locks.ts';
import { masterData } from './master-data.ts';
import { measures } from './measures.ts';
import { meters } from './meters.ts';
import { moduleRecords } from './module-records.ts';
import { mst } from './mst.ts';
import { photos } from './photos.ts';
import { quickChecks } from './quick-checks.ts';
import { recordPlans } from './record-plans.ts';
import { registers } from './registers.ts';
import { serviceCheckUpload } from './service-check-upload.ts';
import { serviceChecks } from './service-checks.ts';
import { tips } from './tips.ts';

/** Every call that the server answers, by the name the app gives it. */
const calls = {
  ...account,
  ...masterData,
  ...locks,
  ...photos,
  ...backups,
  ...tips,
  ...registers,
  ...moduleRecords,
  ...mst,
  ...measures,
  ...meters,
  ...documents,
  ...history,
  ...recordPlans,
  ...assessments,
  ...activities,
  ...activityUpload,
  ...quickChecks,
  ...serviceChecks,
  ...serviceCheckUpload,
  ...equipment,
  ...equipmentActivities,
  ...inventories,
  ...keys,
  ...keyMoves,
};

export type CallName = keyof typeof calls;

export const CALLS = new Map<string, Call>(Object.entries(calls));
