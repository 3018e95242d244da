import { recordChanges } from "../../../core/testing/recordChanges";
import type { UserInterface } from "../userInterface";

/** What an element has emitted since the last call: the type of each change, with its data when it has any. */
export function recordElementChanges(element: UserInterface): () => unknown[] {
  return recordChanges(element.sigChange, ({ type, data }) => (data === undefined ? type : [type, data]));
}
