import { BleClient } from '@capacitor-community/bluetooth-le';
import { Capacitor } from '@capacitor/core';

/** A label printer near a phone. It confirms each piece at once, unless a test says otherwise. */
export class TestPrinter {
  readonly name = 'ZQ-320';
  readonly id = '00:22:58:3C:B9:01';
  /** What has arrived, one text for each write. */
  readonly received: string[] = [];
  searches = 0;

  bluetoothOn = true;
  switchedOn = true;
  /** False: it refuses every link. */
  free = true;
  /** False: it takes the pieces and says nothing, until `confirm`. */
  quick = true;
  connected = false;

  readonly #owed: { confirm: () => void; lose: (reason: Error) => void }[] = [];
  #dropped = () => {};

  constructor() {
    vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true);
    vi.spyOn(BleClient, 'initialize').mockResolvedValue();
    vi.spyOn(BleClient, 'isEnabled').mockImplementation(async () => this.bluetoothOn);
    vi.spyOn(BleClient, 'requestLEScan').mockImplementation(async (_options, report) => {
      this.searches++;
      report({ device: { deviceId: 'other', name: this.name.toLowerCase() } });
      if (this.switchedOn) report({ device: { deviceId: this.id, name: this.name } });
    });
    vi.spyOn(BleClient, 'stopLEScan').mockResolvedValue();
    vi.spyOn(BleClient, 'connect').mockImplementation(async (_id, onDisconnect) => {
      if (!this.free) throw new Error('Connection timeout');
      this.connected = true;
      this.#dropped = () => onDisconnect?.(this.id);
    });
    vi.spyOn(BleClient, 'disconnect').mockImplementation(async () => this.drop());
    vi.spyOn(BleClient, 'write').mockImplementation(async (_id, _service, _place, value) => {
      this.received.push(new TextDecoder('latin1').decode(value));
      if (this.quick) return;
      await new Promise<void>((confirm, lose) => this.#owed.push({ confirm, lose }));
    });
  }

  /** The piece that it took last has gone through, or has failed. */
  confirm(failure?: Error): void {
    const write = this.#owed.shift();
    if (failure) write?.lose(failure);
    else write?.confirm();
  }

  /** It goes away. A phone doesn't tell that to the write under way. */
  drop(): void {
    this.connected = false;
    this.#dropped();
  }
}
