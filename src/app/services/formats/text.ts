const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

/** For a name, a server's words or the reason of an error that stand in a text with markup. */
export function escapeText(value: unknown): string {
  const text = value instanceof Error ? value.message : String(value ?? '');
  return text.replace(/[&<>"']/g, (sign) => ENTITIES[sign]);
}

/**
 * HTML of a text of the app: `<b>` and `<br>` take effect, everything else is shown as it stands.
 * What `escapeText` wrote is not escaped again.
 */
export function formatted(text: string): string {
  return text
    .split(/(<\/?b>|<br ?\/?>)/i)
    .map((part, i) =>
      i % 2 ? part : part.replace(/&(?!(?:amp|lt|gt|quot|#39);)|[<>]/g, (sign) => ENTITIES[sign]),
    )
    .join('');
}

/** What gives a text its form. */
const FORMATS =
  'h1, h2, h3, h4, h5, h6, p, div, br, hr, ul, ol, li, dl, dt, dd, b, strong, i, em, u, table, thead, tbody, tr, th, td';

/** HTML of a text of the server: it keeps its form, but loads nothing and leads nowhere. */
export function formattedByServer(html: string | null | undefined): string {
  const { body } = new DOMParser().parseFromString(html ?? '', 'text/html');
  for (const element of body.querySelectorAll('script, style, iframe')) element.remove();
  for (const element of body.querySelectorAll('*')) {
    if (element.matches(FORMATS))
      for (const name of element.getAttributeNames()) element.removeAttribute(name);
    else element.replaceWith(...element.childNodes);
  }
  return body.innerHTML;
}

/** A code is read sign by sign: no line may add a hyphen to it. */
export function isCode(text: string | null | undefined): boolean {
  return /^\S*\d\S*$/.test(text ?? '');
}

/** What a text of the server says, which it writes with markup. */
export function plainText(html: string | null | undefined): string {
  const { body } = new DOMParser().parseFromString(html ?? '', 'text/html');
  return body.textContent.replace(/\s+/g, ' ').trim();
}

/** What somebody typed, the German way or with a point, with a point for the decimals. */
export function decimalText(text: string): string {
  const thousands = /^\s*[+-]?\d{1,3}(\.\d{3})+,/.test(text);
  return (thousands ? text.replaceAll('.', '') : text).replace(',', '.');
}

/** The number at the start of such a text. */
export function validateNumber(n: string | number | null | undefined): number {
  return n ? Number.parseFloat(decimalText(String(n))) : 0;
}

export function capFirstLetter(t: string): string {
  return t.charAt(0).toUpperCase() + t.slice(1);
}

/** Wraps a label text at blanks; of a word that is too long only two pieces are kept. */
export function stringDivider(str: string, width: number, spaceReplacer: string): string {
  if (str.length <= width) return str;
  const blank = str.lastIndexOf(' ', width);
  if (blank > 0) {
    const rest = stringDivider(str.slice(blank + 1), width, spaceReplacer);
    return str.slice(0, blank) + spaceReplacer + rest;
  }
  return str.slice(0, width) + spaceReplacer + str.slice(width, 2 * width);
}
