/*
 * Holds the parts of a rule and answers questions about them; nothing here runs the actions. A
 * caller can pass an event to meetsTrigger, then a checker to meetsEveryCondition, and read what
 * to run from getActions. Triggers, condition groups and actions live in three part lists, whose
 * callbacks end in the same emit method as the setters and the add and delete methods, so
 * listeners need only one signal. Expressions in conditions and actions get a common context, and
 * the objects that the parts refer to can be gathered as sets.
 */
import type { ChangeRecord } from "../../core/model/changeRecord";
import { LibraryObject } from "../../core/model/libraryObject";
import { STATE_INTERACTION_FIELDS } from "../../core/model/stateFields";
import type { Expression } from "../../expressions/expression";
import { EXPRESSION_ENTITY_TYPE } from "../../expressions/expressionEntity";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import type { InteractionAction } from "./interactionAction";
import type { InteractionCondition } from "./interactionCondition";
import type { InteractionConditionGroup } from "./interactionConditionGroup";
import { InteractionElement } from "./interactionElement";
import type { InteractionGroup } from "./interactionGroup";
import type { InteractionTrigger, Replacements, TriggerEvent } from "./interactionTrigger";
import type { InteractionChangeType, InteractionTriggerType } from "./interactionTypes";
import type { ObjectReference, ObjectTest } from "./objectReference";
import { PartList } from "./partList";

export type InteractionChange = ChangeRecord<Interaction, InteractionChangeType>;

/**
 * Absent lists count as empty and an absent group as null, so `{}` makes an interaction that no
 * event fires but whose conditions are met.
 */
export interface InteractionOptions {
  readonly databaseId?: string | null;
  readonly instanceId?: string | null;
  readonly triggers?: readonly InteractionTrigger[];
  readonly conditionGroups?: readonly InteractionConditionGroup[];
  readonly actions?: readonly InteractionAction[];
  readonly group?: InteractionGroup | null;
}

/**
 * Evaluates a single condition for the interaction, which only combines the answers.
 */
export interface ConditionChecker {
  meetsCondition(condition: InteractionCondition, replacements?: Replacements<InteractionCondition>): boolean;
}

const { DISABLE } = STATE_INTERACTION_FIELDS;

/** A rule of a scene: when any trigger fires and every condition group holds, each action runs after its delay. */
export class Interaction extends InteractionElement<InteractionChange> {
  static readonly entityType = EXPRESSION_ENTITY_TYPE.INTERACTION;

  /** Runtime state: neither stored nor copied. */
  private disabled = false;
  /**
   * Write it through bindGroup, which moves the change listener together with the field.
   */
  private group: InteractionGroup | null = null;
  private readonly triggers: PartList<InteractionTrigger>;
  private readonly conditions: PartList<InteractionConditionGroup>;
  private readonly actions: PartList<InteractionAction>;

  constructor(
    private name = "Interaction 1",
    {
      databaseId,
      instanceId,
      triggers = [],
      conditionGroups = [],
      actions = [],
      group,
    }: InteractionOptions = {},
  ) {
    super(databaseId, instanceId);
    // The callbacks report a change within a part under a type such as TRIGGER, while adding or
    // deleting a part emits TRIGGERS. For conditions, CONDITIONS_OR stands for the inside of a
    // group and CONDITIONS_AND for the list of groups.
    this.triggers = new PartList(() => this.emit("TRIGGER"), triggers);
    this.conditions = new PartList(() => this.emit("CONDITIONS_OR"), conditionGroups);
    this.actions = new PartList(() => this.emit("ACTION"), actions);
    this.bindGroup(group ?? null);
    // Runs last because it walks the condition and action lists. It replaces the context that a
    // part set in its own constructor, so `self` now means this interaction there.
    this.setContext({ self: this });
  }

  override getName(): string {
    return this.name;
  }

  override setName(name: string): void {
    if (name === this.name) return;
    this.name = name;
    this.emit("NAME");
  }

  isDisabled(): boolean {
    return this.disabled;
  }

  /**
   * The flag is only stored and announced: neither meetsTrigger nor meetsEveryCondition looks at
   * it.
   */
  setDisable(disabled: boolean): void {
    if (disabled === this.disabled) return;
    this.disabled = disabled;
    this.emit("DEFAULT");
  }

  getGroup(): InteractionGroup | null {
    return this.group;
  }

  /**
   * Sends the new group as data. A change within the current group also emits GROUP, but without
   * data.
   */
  setGroup(group: InteractionGroup | null): void {
    if (group === this.group) return;
    this.bindGroup(group);
    this.emit("GROUP", group);
  }

  /**
   * Gives one pair, such as [DISABLE, true] after setDisable(true), or none in animation mode.
   */
  getCurrentStatePairs(isAnimationMode = false): [field: string, value: boolean][] {
    return isAnimationMode ? [] : [[DISABLE, this.disabled]];
  }

  /**
   * Other keys are ignored. The value is cast and not converted, so it has to be a real boolean.
   */
  override setStateField(key: string, value: unknown): void {
    if (key === DISABLE) this.setDisable(value as boolean);
  }

  /**
   * Null means that the key is not a state field of an interaction, which keeps it apart from a
   * stored false.
   */
  override getStateField(key: string): boolean | null {
    return key === DISABLE ? this.disabled : null;
  }

  /**
   * Triggers contribute nothing. Condition formulas come first, then the expressions of the
   * actions in list order.
   */
  getExpressions(): Expression[] {
    return [...this.getAllConditions(), ...this.actions.items].flatMap((part) => part.getExpressions());
  }

  setContext(context: ExpressionContext): this {
    for (const expression of this.getExpressions()) expression.context = context;
    return this;
  }

  /**
   * Overwrites a default interaction, so what copy leaves out keeps its initial value: a clone of
   * a disabled interaction is enabled. It points at the same group as its source.
   */
  clone(): Interaction {
    const clone = new Interaction();
    clone.copy(this);
    return clone;
  }

  copy(other: Interaction): void {
    this.name = other.name;
    // Calling setGroup here would emit GROUP while the lists still hold the old parts.
    this.bindGroup(other.group);
    this.triggers.copy(other.triggers);
    this.conditions.copy(other.conditions);
    this.actions.copy(other.actions);
    // Comes last, when all fields have their new values, and goes out even if nothing changed.
    this.emit("DEFAULT");
  }

  // Triggers

  getTriggers(): InteractionTrigger[] {
    // A new array, so callers can sort or cut it without changing the interaction; the triggers in
    // it are the held ones.
    return [...this.triggers.items];
  }

  forEachTrigger(visit: (trigger: InteractionTrigger) => void): void {
    for (const trigger of this.triggers.items) visit(trigger);
  }

  hasTrigger(trigger: InteractionTrigger): boolean {
    return this.triggers.items.includes(trigger);
  }

  hasTriggerOfType(type: InteractionTriggerType): boolean {
    for (const trigger of this.triggers.items) if (trigger.type === type) return true;
    return false;
  }

  /**
   * False when there are no triggers.
   */
  hasSomeValidTrigger(test?: ObjectTest): boolean {
    return this.triggers.items.some((trigger) => trigger.isValid(test));
  }

  getTriggerById(id: string): InteractionTrigger | null {
    return this.triggers.getById(id);
  }

  getNextTriggerById(id: string): InteractionTrigger | null {
    return this.triggers.getNextById(id);
  }

  addTrigger(trigger: InteractionTrigger | null, before: InteractionTrigger | null = null): void {
    if (this.triggers.add(trigger, before)) this.emit("TRIGGERS");
  }

  deleteTriggerById(id: string): void {
    if (this.triggers.deleteById(id)) this.emit("TRIGGERS");
  }

  /** Returns the triggers that the event fires. */
  meetsTrigger(
    event: TriggerEvent | null | undefined,
    replacements?: Replacements<InteractionTrigger>,
    test?: ObjectTest,
  ): InteractionTrigger[] {
    // One event can fire several triggers, so all matches are returned. No event gives an empty
    // list, not null.
    return event ? this.triggers.items.filter((trigger) => trigger.matches(event, replacements, test)) : [];
  }

  // Conditions

  getConditions(): InteractionConditionGroup[] {
    return [...this.conditions.items];
  }

  /** The conditions of all groups. */
  getAllConditions(): InteractionCondition[] {
    // The borders between groups are lost, so the result suits visits and searches but not
    // evaluation: groups [A, B] and [C] give [A, B, C], though only one of A and B has to hold.
    return this.conditions.items.flatMap((group) => group.getConditions());
  }

  forEachCondition(visit: (condition: InteractionCondition) => void): void {
    for (const condition of this.getAllConditions()) visit(condition);
  }

  hasConditionGroup(group: InteractionConditionGroup): boolean {
    // Compares by identity, so a clone of a held group is not found.
    return this.conditions.items.includes(group);
  }

  getConditionGroupById(id: string): InteractionConditionGroup | null {
    return this.conditions.getById(id);
  }

  getNextConditionGroupById(id: string): InteractionConditionGroup | null {
    return this.conditions.getNextById(id);
  }

  addConditionGroup(
    group: InteractionConditionGroup | null,
    before: InteractionConditionGroup | null = null,
  ): void {
    // The data names the group and the kind of change, so listeners don't have to compare lists.
    if (this.conditions.add(group, before)) this.emit("CONDITIONS_AND", { type: "add", conditions: group });
  }

  deleteConditionsGroupById(id: string): void {
    // The removed group is kept for the event, as it can't be looked up by its id afterwards.
    const conditions = this.conditions.deleteById(id);
    if (conditions) this.emit("CONDITIONS_AND", { type: "delete", conditions });
  }

  meetsEveryCondition(checker: ConditionChecker, replacements?: Replacements<InteractionCondition>): boolean {
    // Joins the groups with AND and the conditions within a group with OR. For [A, B] and [C],
    // where A fails and B and C hold, the result is true; if C fails too, it is false. No groups
    // gives true. Both loops stop as soon as the answer is known, so the checker may not be asked
    // about every condition.
    return this.conditions.items.every((group) =>
      group.meetsSomeCondition((condition) => checker.meetsCondition(condition, replacements)),
    );
  }

  // Actions

  getActions(): InteractionAction[] {
    return [...this.actions.items];
  }

  forEachAction(visit: (action: InteractionAction) => void): void {
    for (const action of this.actions.items) visit(action);
  }

  hasAction(action: InteractionAction): boolean {
    return this.actions.items.includes(action);
  }

  hasSomeValidAction(test?: ObjectTest): boolean {
    // False when there are no actions.
    return this.actions.items.some((action) => action.isValid(test));
  }

  getActionById(id: string): InteractionAction | null {
    return this.actions.getById(id);
  }

  getNextActionById(id: string): InteractionAction | null {
    return this.actions.getNextById(id);
  }

  addAction(action: InteractionAction | null, before: InteractionAction | null = null): void {
    if (this.actions.add(action, before)) this.emit("ACTIONS", { type: "add", action });
  }

  deleteActionById(id: string): void {
    const action = this.actions.deleteById(id);
    if (action) this.emit("ACTIONS", { type: "delete", action });
  }

  // Referenced objects

  getAllTriggerObjects(): Set<LibraryObject> {
    return collectObjects(this.triggers.items.map(({ object }) => object));
  }

  getAllConditionObjects(): Set<LibraryObject> {
    return collectObjects(this.getAllConditions().map(({ object }) => object));
  }

  getAllActionObjects(): Set<LibraryObject> {
    return collectObjects(this.actions.items.map(({ object }) => object));
  }

  getAllInteractedObjects(): LibraryObject[] {
    // An object that is both a trigger target and an action target appears once.
    return [...collectObjects(this.getReferences())];
  }

  /** The targets of all parts, each followed by the item that its additional data names. */
  getReferences(): ObjectReference[] {
    // The map call makes a new array, so the pushes below leave the trigger list alone.
    const references = this.triggers.items.map(({ object }) => object);
    for (const { object, additionalData: data } of [...this.getAllConditions(), ...this.actions.items]) {
      references.push(object);
      // Takes at most one item per part, the first present in this order: data with both child and
      // relativeTo gives only the child.
      const item = data.child ?? data.material ?? data.transformation ?? data.relativeTo;
      if (item) references.push(item);
    }
    return references;
  }

  private bindGroup(group: InteractionGroup | null): void {
    // Has to come before the assignment, as the field is the only link to the old group. Without
    // it, a former group would still make this interaction emit.
    this.group?.sigChange.disconnect(this.onGroupChange, this);
    this.group = group;
    group?.sigChange.connect(this.onGroupChange, this);
  }

  /**
   * A method and not an inline function, so that disconnect is given the same function and owner
   * as connect.
   */
  private onGroupChange(): void {
    this.emit("GROUP");
  }

  private emit(type: InteractionChangeType, data?: unknown): void {
    this.signal?.emit({ self: this, type, data });
  }
}

function collectObjects(references: readonly ObjectReference[]): Set<LibraryObject> {
  // Drops references without a library object, such as the `{}` that ON_LOAD starts with. The set
  // removes duplicates by identity.
  return new Set(references.map(({ data }) => data).filter((data) => data instanceof LibraryObject));
}
