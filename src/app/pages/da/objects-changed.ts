import { onUploadEnded } from '../classes/upload-ended';
import { onViewEntered } from '../classes/view-entered';

/** Does the work whenever objects may have gone back to the server, and their records have other ids. */
export function onObjectsChanged(work: () => unknown): void {
  onViewEntered(work);
  onUploadEnded(work);
}
