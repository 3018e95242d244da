import type { Signal } from "../../core/signal";

/** Collects what a signal emits; the answer takes what has come since the last call. */
export function recordChanges<Change, Entry = Change>(
  signal: Signal<Change>,
  read: (change: Change) => Entry = (change) => change as unknown as Entry,
): () => Entry[] {
  const changes: Entry[] = [];
  signal.connect((change) => changes.push(read(change)));
  return () => changes.splice(0);
}
