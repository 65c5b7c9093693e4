import type { Wanted } from '../app/services/transfer/download/taking';

/** Records of the server as a download wants them. */
export const wanted = (ids: readonly number[]): Wanted[] =>
  ids.map((id) => ({ id, title: `Nr. ${id}` }));
