/*
 * Builds small PDF and PNG files byte by byte, without a library for either format; only
 * compression and checksums come from zlib.
 */
import { crc32, deflateSync } from 'node:zlib';

/** One page with the text, a line for each line of it. */
export function pdf(text: string): Uint8Array {
  // Backslashes and brackets delimit strings in PDF, so they are escaped: 'a(b)' becomes 'a\(b\)'.
  const shown = text
    .split('\n')
    .map((line) => `(${line.replace(/[\\()]/g, '\\$&')}) Tj T*`)
    .join(' ');
  const content = `BT /F1 14 Tf 20 TL 50 780 Td ${shown} ET`;
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
  ];
  let file = '%PDF-1.4\n';
  // Notes where each object begins before it is appended; the first starts at 9, right after the
  // header. The entries must be exactly 20 bytes long, hence the space before the line break.
  const places = objects.map((object, index) => {
    const place = file.length;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(place).padStart(10, '0')} 00000 n \n`;
  });
  const size = objects.length + 1;
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}`;
  const end = `trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  // Latin-1 writes one byte per character, so the lengths and offsets counted on strings are right
  // in bytes.
  return Buffer.from(file + table + end, 'latin1');
}

/** A square with a slope from dark to light, as a stand-in for a photo. */
export function png(size = 240): Uint8Array {
  // The leading 0 says that the row is unfiltered.
  const row = Buffer.from([
    0,
    ...Array.from({ length: size }, (_, x) => Math.round((x * 255) / size)),
  ]);
  const header = Buffer.alloc(13);
  header.writeUInt32BE(size, 0);
  header.writeUInt32BE(size, 4);
  header[8] = 8; // bits for each grey
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.concat(Array.from({ length: size }, () => row)))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  // The checksum covers type and data, but not the length.
  const body = Buffer.concat([Buffer.from(type), data]);
  const frame = Buffer.alloc(8);
  frame.writeUInt32BE(data.length, 0);
  frame.writeUInt32BE(crc32(body), 4);
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
}
