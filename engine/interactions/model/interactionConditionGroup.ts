/*
 * Combines conditions with OR and reports changes to them through one signal. The conditions live
 * in a part list whose callback emits CONDITION, while adding or deleting one emits CONDITIONS and
 * copying emits DEFAULT. The constructor and the delete method together keep at least one
 * condition in the group.
 */
import { InteractionCondition } from "./interactionCondition";
import { InteractionElement } from "./interactionElement";
import { InteractionConditionChangeType } from "./interactionTypes";
import { PartList } from "./partList";

export interface ConditionGroupChange {
  readonly self: InteractionConditionGroup;
  readonly type: InteractionConditionChangeType;
}

const { DEFAULT, CONDITIONS, CONDITION } = InteractionConditionChangeType;

/** Conditions of which at least one has to hold. Never empty. */
export class InteractionConditionGroup extends InteractionElement<ConditionGroupChange> {
  private readonly conditions: PartList<InteractionCondition>;

  constructor(conditions: readonly InteractionCondition[] = []) {
    super();
    // An empty argument is replaced by one default condition, since `some` on an empty list is
    // false and such a group could never be met.
    this.conditions = new PartList(
      () => this.emit(CONDITION),
      conditions.length > 0 ? conditions : [new InteractionCondition()],
    );
  }

  forEachCondition(visit: (condition: InteractionCondition, index: number) => void): void {
    this.conditions.items.forEach(visit);
  }

  meetsSomeCondition(predicate: (condition: InteractionCondition) => boolean): boolean {
    // Stops at the first condition that holds, so the predicate may not see the later ones.
    return this.conditions.items.some((condition) => predicate(condition));
  }

  hasCondition(condition: InteractionCondition): boolean {
    return this.conditions.items.includes(condition);
  }

  getConditionById(id: string): InteractionCondition | null {
    return this.conditions.getById(id);
  }

  getNextConditionById(id: string): InteractionCondition | null {
    return this.conditions.getNextById(id);
  }

  getConditions(): InteractionCondition[] {
    return [...this.conditions.items];
  }

  addCondition(condition: InteractionCondition | null, before: InteractionCondition | null = null): void {
    if (this.conditions.add(condition, before)) this.emit(CONDITIONS);
  }

  /** The only condition of a group can't be deleted. */
  deleteConditionById(id: string): void {
    // The length is checked before deleting: with two conditions one can go, with one left the
    // call does nothing and stays silent. To drop the last one, delete the whole group from its
    // interaction.
    if (this.conditions.items.length > 1 && this.conditions.deleteById(id)) this.emit(CONDITIONS);
  }

  clone(): InteractionConditionGroup {
    // The conditions are cloned too, so editing the clone's conditions leaves this group as it is.
    return new InteractionConditionGroup(this.conditions.items.map((condition) => condition.clone()));
  }

  copy(other: InteractionConditionGroup): void {
    this.conditions.copy(other.conditions);
    // Emitted even if both groups were equal, unlike the copy method of a condition.
    this.emit(DEFAULT);
  }

  private emit(type: InteractionConditionChangeType): void {
    this.signal?.emit({ self: this, type });
  }
}
