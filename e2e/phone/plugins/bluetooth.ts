import { type Methods, Refusal, type System } from '../native';

/** An iBeacon, as it names itself. */
export interface SentBeacon {
  readonly uuid: string;
  readonly major: number;
  readonly minor: number;
}

/** What is near enough to be heard. */
export interface Air {
  printer?: {
    readonly name: string;
    /** One text for each write. */
    readonly received: string[];
  };
  beacons: readonly SentBeacon[];
}

const PRINTER = 'AA:BB:CC:DD:EE:FF';

interface Link {
  readonly deviceId: string;
}

export function bluetooth({ kind, report }: System, air: Air): Methods {
  let connected = false;
  let scan: ReturnType<typeof setInterval> | undefined;
  const stop = () => clearInterval(scan);
  const hear = (device: object, more: object = {}) =>
    report('BluetoothLe', 'onScanResult', { device, rssi: -60, ...more });
  return {
    initialize: () => undefined,
    isEnabled: () => ({ value: true }),
    startEnabledNotifications: () => undefined,
    requestLEScan: () => {
      stop();
      // the first sign of a device comes without its name
      let name: string | undefined;
      scan = setInterval(() => {
        if (air.printer) hear({ deviceId: PRINTER, name }, { localName: name });
        name = air.printer?.name;
        // iOS keeps beacons from those who scan
        if (kind === 'android')
          for (const [i, beacon] of air.beacons.entries())
            hear({ deviceId: `${i}` }, { manufacturerData: { 76: advertised(beacon) } });
      }, 200);
      scan.unref();
    },
    stopLEScan: stop,
    connect: () => void (connected = true),
    disconnect: ({ deviceId }: Link) => {
      connected = false;
      report('BluetoothLe', `disconnected|${deviceId}`);
    },
    write: ({ value }: { value: string }) => {
      if (!connected || !air.printer) throw new Refusal('Not connected to device.');
      air.printer.received.push(Buffer.from(value.replaceAll(' ', ''), 'hex').toString('latin1'));
    },
  };
}

/** The app's own plugin: iOS tells it about once a second what is around. */
export function beaconRanging({ report }: System, air: Air): Methods {
  const ranged = new Map<string, ReturnType<typeof setInterval>>();
  return {
    explainLocation: () => undefined,
    requestPermission: () => undefined,
    startRanging: ({ uuid }: SentBeacon) => {
      const tell = () => {
        const beacons = air.beacons.filter((beacon) => beacon.uuid === uuid.toUpperCase());
        report('BeaconRanging', 'ranged', { beacons });
      };
      clearInterval(ranged.get(uuid));
      ranged.set(uuid, setInterval(tell, 1000).unref());
    },
    stopRanging: ({ uuid }: SentBeacon) => clearInterval(ranged.get(uuid)),
    stayAwake: () => undefined,
    letSleep: () => undefined,
    keepScreenOn: () => undefined,
  };
}

/** The bytes that a beacon sends, in hex as the plugin passes them on. */
function advertised({ uuid, major, minor }: SentBeacon): string {
  const number = (value: number) => value.toString(16).padStart(4, '0');
  return `0215${uuid.replaceAll('-', '')}${number(major)}${number(minor)}c5`;
}
