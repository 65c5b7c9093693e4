import { onViewEntered } from '../../services/screen/view-entered';
import { onUploadEnded } from '../../services/transfer/upload/upload-ended';

/** Does the work whenever objects may have gone back to the server, and their records have other ids. */
export function onObjectsChanged(work: () => unknown): void {
  onViewEntered(work);
  onUploadEnded(work);
}
