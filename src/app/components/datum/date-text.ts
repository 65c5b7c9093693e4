import { converttoJSDate } from '../../services/formats/dates';

/** The digits of a stored date, as German forms write them; empty for no date. */
export function dateText(value: string | null | undefined, time?: 'H:mm' | 'HH:mm'): string {
  const iso = converttoJSDate(value);
  if (!iso) return '';
  const [year, month, day, hours, minutes] = iso.split(/\D/);
  const date = `${day}.${month}.${year}`;
  if (!time) return date;
  return `${date} ${time === 'H:mm' ? Number(hours) : hours}:${minutes}`;
}

/** For a text that may be no date: accounts and servers write what they like there. */
export function dayText(text: string | null | undefined): string {
  return /^\d{4}-\d\d-\d\d([ T][\d:.]+Z?)?$/.test(text ?? '') ? dateText(text) : (text ?? '');
}
