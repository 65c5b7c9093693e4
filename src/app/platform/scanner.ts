import { Injectable } from '@angular/core';
import { Capacitor } from '@capacitor/core';

import { NotAllowed } from './not-allowed';

/** What a scan takes; without it, every kind of code that labels carry. */
export type CodeFormat = 'QR_CODE';

const CANCELLED = 'OS-PLUG-BARC-0006';
const REFUSED = 'OS-PLUG-BARC-0007';

/** The scanner of a phone. A browser has none: there the app looks through the camera itself. */
@Injectable({ providedIn: 'root' })
export class Scanner {
  readonly available = Capacitor.isNativePlatform();

  /** Completes with the text of a code, with nothing when the user cancelled; else it fails. */
  async scan(prompt: string, format?: CodeFormat): Promise<string | undefined> {
    // It brings the reader for browsers along, which is large.
    const plugin = await import('@capacitor/barcode-scanner');
    try {
      const { ScanResult } = await plugin.CapacitorBarcodeScanner.scanBarcode({
        hint: plugin.CapacitorBarcodeScannerTypeHint[format ?? 'ALL'],
        scanInstructions: prompt,
      });
      return ScanResult;
    } catch (error) {
      const { code } = error as { code?: string };
      if (code === CANCELLED) return undefined;
      throw code === REFUSED ? new NotAllowed('camera', error) : error;
    }
  }
}
