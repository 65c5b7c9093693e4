interface Circumstances {
  /** The account has locations with a beacon. */
  readonly locations: boolean;
  /** Nobody sees the app. */
  readonly hidden: boolean;
  /** The user lets it go on in the background. */
  readonly inBackground: boolean;
  /** On iOS beacons can rest there all the same. */
  readonly monitoring: boolean;
}

/**
 * Whether to listen to beacons now, and whether the device is to keep the app awake for it. A device
 * begins that only while the app is seen: without an answer it stays as it is.
 */
export function due({ locations, hidden, inBackground, monitoring }: Circumstances): {
  listen: boolean;
  awake?: boolean;
} {
  const goesOn = locations && inBackground && !monitoring;
  return { listen: goesOn || (locations && !hidden), awake: goesOn && hidden ? undefined : goesOn };
}
