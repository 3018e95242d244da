/*
 * Keeps a folder's name and its open state, and emits the group itself to listeners when a setter
 * really changes one of them.
 */
import { InteractionElement } from "./interactionElement";

/** A named folder in the list of interactions. */
export class InteractionGroup extends InteractionElement<InteractionGroup> {
  constructor(
    private pName: string,
    databaseId?: string | null,
    private pOpen = true,
    instanceId?: string | null,
  ) {
    super(databaseId, instanceId);
  }

  override getName(): string {
    return this.pName;
  }

  override setName(name: string): void {
    // Setting the current name again returns here, so listeners hear only of real changes.
    if (name === this.pName) return;
    this.pName = name;
    this.signal?.emit(this);
  }

  /** Whether the folder is shown unfolded. */
  get open(): boolean {
    return this.pOpen;
  }

  set open(open: boolean) {
    if (open === this.pOpen) return;
    this.pOpen = open;
    this.signal?.emit(this);
  }
}
