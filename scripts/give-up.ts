/** Ends a command that can't do its work, with one sentence that says why. */
export function giveUp(reason: string): never {
  console.error(reason);
  process.exit(1);
}
