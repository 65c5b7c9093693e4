import { TestBed } from '@angular/core/testing';

import { OverlaysService } from '../app/services/screen/overlays.service';

/** Collects what the user is told, in alerts and in the bottom bar. */
export function listening(told: string[] = []): string[] {
  const overlays = TestBed.inject(OverlaysService);
  const hear = async (text: string) => void told.push(text);
  vi.spyOn(overlays, 'presentAlert').mockImplementation(hear);
  vi.spyOn(overlays, 'presentDone').mockImplementation(hear);
  return told;
}
