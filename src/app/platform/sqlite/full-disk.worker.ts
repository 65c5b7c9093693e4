/** Since an error was told last, the browser had no room for a write. */
let full = false;

/**
 * SQLite calls every failed write an I/O error, and the browser's estimate of the free space is no
 * help: Chromium always promises ten gigabytes more. So each write is watched.
 */
export function watchWrites(): void {
  // Where there are no files the database is in memory.
  const prototype = globalThis.FileSystemSyncAccessHandle?.prototype;
  if (!prototype) return;
  const { write } = prototype;
  prototype.write = function (content, options) {
    try {
      const written = write.call(this, content, options);
      // Chromium doesn't always fail: it also writes a part, or tells an impossible number.
      if (written !== content.byteLength) full = true;
      return written;
    } catch (error) {
      if (error instanceof DOMException && error.name === 'QuotaExceededError') full = true;
      throw error;
    }
  };
}

/** The error as SQLite puts it on phones. */
export function withReason(error: Error): Error {
  const wasFull = full;
  full = false;
  const failed = /disk I\/O error|unable to open/.test(error.message);
  return wasFull && failed ? new Error('database or disk is full', { cause: error }) : error;
}
