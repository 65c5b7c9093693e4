import { pdf, png } from '../portfolio/documents.ts';
import { BadRequest, RawReply, statusOnly } from './call.ts';

export const tips = {
  /** The file at this place in the tip's list, drawn when it is asked for. */
  getFile: statusOnly(({ store, params, note }) => {
    const tip = store.first<{ name: string; beschreibung: string; files: string }>(
      'SELECT name, beschreibung, files FROM vrk_questions_tipps WHERE id = ?',
      params.get('id'),
    );
    const files = JSON.parse(tip?.files ?? 'null') as { file: string }[] | null;
    const name = files?.[Number(params.get('pos'))]?.file;
    if (!tip || !name) throw new BadRequest('there is no such file');
    note(name);
    return name.endsWith('.png')
      ? new RawReply(png(), 'image/png')
      : new RawReply(
          pdf(`${tip.name}\n\n${tip.beschreibung.replaceAll('. ', '.\n')}`),
          'application/pdf',
        );
  }),
};
