import { BadRequest, statusOnly } from './call.ts';

export const photos = {
  /** `kette` says whose photo it is: kind, device's id, server's id, object and element. */
  uploaddatei: statusOnly(({ store, account, params, file, note }) => {
    const kette = params.get('kette');
    if (!kette || !file) throw new BadRequest('a photo comes with its owner and its file');
    store.run(
      'INSERT INTO server_photos (kette, name, content, user_id) VALUES (?, ?, ?, ?)',
      kette,
      file.name,
      file.content,
      account.id,
    );
    note(`photo of ${kette}, ${Math.ceil(file.content.length / 1024)} kB`);
    return { ok: true };
  }),
};
