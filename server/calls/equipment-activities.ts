import { addLadderTour } from '../portfolio/activities.ts';
import { offered, told } from './activities.ts';
import type { CallRequest } from './call.ts';

export const equipmentActivities = {
  /** What there is to do with the equipment of this code; nothing means three empty lists. */
  checkEqAkt(request: CallRequest) {
    const { store, params, note } = request;
    addLadderTour(store);
    const code = params.get('bc') ?? '';
    const found = offered(request, ({ akt_eqbarcodes, qctyp }) => {
      const codes = (akt_eqbarcodes ?? '').split(',');
      return String(qctyp) === 'equipment' && codes.includes(code);
    });
    note(`${found.single.length} activities, ${found.tours.length} tours`);
    return told(store, found);
  },
};
