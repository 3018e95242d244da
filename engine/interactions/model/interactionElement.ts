import { LibraryObject } from "../../core/model/libraryObject";

/** The base of interactions, their parts and their groups. Expressions can refer to them but read nothing of them. */
export abstract class InteractionElement<Change = void> extends LibraryObject<Change> {
  get derivationKeys(): readonly string[] {
    return [];
  }

  getName(): string {
    return "#Anonymous";
  }

  /** Does nothing for triggers, conditions and actions, which have no name. */
  setName(_name: string): void {}

  deriveValueForExpression(_key: string): never {
    throw new Error("Method not implemented.");
  }
}
