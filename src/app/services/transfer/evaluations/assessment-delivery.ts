import type { Server } from '../../server/call';
import type { Delivery } from '../delivery';

/** Asks the server for condition assessments with all that belongs to them. Runs in `DownloadRoad.go`. */
export function fetchAssessments(_server: Server, _ids: readonly number[]): Promise<Delivery> {
  return Promise.reject(new Error('Not built yet'));
}
