import type { Statement } from '../../db/statements';

const UNDERWAY = "FROM lokal_notes WHERE kind = 'teile' AND note = 'underway'";

/**
 * A component that was changed is marked by its installation. That goes up first and loses its mark, so
 * a note stands for it until the component has followed. Of those that didn't follow this marks the
 * installations again.
 */
export const markInstallationsAgain: readonly Statement[] = [
  `UPDATE vrk_anlagen SET in_bearbeitung = 1 WHERE id IN
    (SELECT anlage_id FROM vrk_anlagen_teile WHERE id IN (SELECT record_id ${UNDERWAY}))`,
  `DELETE ${UNDERWAY}`,
].map((sql) => ({ sql, parameters: [] }));
