import { Preferences } from '@capacitor/preferences';

import { answer, transact } from '../browser-db';

/** Entry of a browser whose data are in memory. No tab has any that outlive it. */
const IN_MEMORY = 'tarvo-in-memory';

/**
 * Safari has no files for a private window, and refuses them in the same words as a full or broken
 * storage, which must never pass for an empty one. So a window is private only where the browser's own
 * database works but takes no files either, and nobody has signed in but in memory.
 */
export async function isPrivateWindow(refusal: Error): Promise<boolean> {
  if (refusal.name !== 'UnknownError') return false;
  try {
    if ((await hasFolder()) || (await keeps(new Blob()))) return false;
    if (!localStorage.getItem(IN_MEMORY) && (await isUsed())) return false;
    localStorage.setItem(IN_MEMORY, '1');
    return true;
  } catch {
    return false;
  }
}

/** From now on there are data that outlive their tab. */
export function leaveMemory(): void {
  localStorage.removeItem(IN_MEMORY);
}

/** What failed once may succeed now. */
function hasFolder(): Promise<boolean> {
  return navigator.storage.getDirectory().then(
    () => true,
    () => false,
  );
}

/** Fails where the database keeps nothing at all. */
async function keeps(file: Blob): Promise<boolean> {
  const trial = (content: unknown) =>
    transact('readwrite', async (tx) => {
      const contents = tx.objectStore('contents');
      await answer(contents.put(content, 0));
      await answer(contents.delete(0));
    });
  await trial('');
  return trial(file).then(
    () => true,
    () => false,
  );
}

/** Safari's settings look empty while the storage is full, but the key that seals logins is there. */
async function isUsed(): Promise<boolean> {
  if ((await Preferences.get({ key: 'usr' })).value) return true;
  return transact('readonly', async (tx) => {
    const counts = ['entries', 'keys'].map((name) => answer(tx.objectStore(name).count()));
    return (await Promise.all(counts)).some(Boolean);
  });
}
