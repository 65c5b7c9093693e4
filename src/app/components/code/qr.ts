import qrcode from 'qrcode-generator';

/** The free edge that scanners need around a code. */
const EDGE = 4;

interface QrImage {
  /** Width and height in squares. */
  readonly size: number;
  /** Outline of the dark squares, for an SVG path. */
  readonly path: string;
}

/** Nothing for an empty text, and for one that no QR code can hold. */
export function qrImage(text: string): QrImage | undefined {
  if (!text) return undefined;
  const code = qrcode(0, 'M');
  // Each unit of the text becomes one byte: those of UTF-8 are what scanners expect.
  code.addData(String.fromCharCode(...new TextEncoder().encode(text)));
  try {
    code.make();
  } catch {
    return undefined;
  }
  const count = code.getModuleCount();
  let path = '';
  for (let row = 0; row < count; row++) {
    for (let column = 0; column < count; column++) {
      if (code.isDark(row, column)) path += `M${column + EDGE} ${row + EDGE}h1v1h-1z`;
    }
  }
  return { size: count + 2 * EDGE, path };
}
