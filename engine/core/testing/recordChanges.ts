import type { Signal } from "../signal";

/** Collects what a signal emits. The returned function takes the payloads since its last call. */
export function recordChanges<Change, Entry = Change>(
  signal: Signal<Change>,
  read: (change: Change) => Entry = (change) => change as unknown as Entry,
): () => Entry[] {
  const changes: Entry[] = [];
  signal.connect((change) => changes.push(read(change)));
  return () => changes.splice(0);
}
