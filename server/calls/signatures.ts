import { BadRequest, type CallRequest } from './call.ts';

/** The picture as the device sent it; an empty text is none. */
export function signatureOf(signature: unknown): string {
  const image = String(signature ?? '');
  if (image && !image.startsWith('data:image/png;base64,'))
    throw new BadRequest('the signature is no picture');
  return image;
}

/** One signature for all records of an upload. */
export function keepSignature(
  { store, account }: CallRequest,
  kind: string,
  ids: readonly number[],
  signature: unknown,
): void {
  const image = signatureOf(signature);
  if (image && ids.length)
    store.run(
      'INSERT OR REPLACE INTO server_signatures VALUES (?, ?, ?, ?)',
      kind,
      ids,
      image,
      account.id,
    );
}
