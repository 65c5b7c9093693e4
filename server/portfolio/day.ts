/** A day before or after today, as the server writes dates. */
export function day(offset: number): string {
  const date = new Date();
  date.setDate(date.getDate() + offset);
  return date.toLocaleDateString('sv');
}

export const now = (): string => new Date().toLocaleString('sv');
