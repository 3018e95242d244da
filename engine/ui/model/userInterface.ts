import { SettingsType } from "../../core/enums";
import type { LibraryObject } from "../../core/model/libraryObject";
import { ObjectNode, type RecursionType } from "../../core/model/objectNode";
import { STATE_USER_INTERFACE_FIELDS } from "../../core/model/stateFields";
import { Command, runStep, type UndoRedo } from "../../core/undoRedo";
import type { Expression } from "../../expressions/expression";
import { EXPRESSION_ENTITY_TYPE } from "../../expressions/expressionEntity";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import type { Plugin } from "../../scene/plugin/plugin";
import { MIXIN_TYPE, UIChangeType, type UserInterfaceType, userInterfaceObjects } from "./vocabulary";
import type { SettingsChange, WidgetSettings } from "./widgetSettings";

/** `data` depends on the type. A record without a type says that the element became a copy of another. */
export interface UIChange {
  readonly self: UserInterface;
  readonly type: UIChangeType | null;
  readonly data?: unknown;
}

const DERIVATION_KEYS: readonly string[] = ["name", "index"];
const { VISIBILITY } = STATE_USER_INTERFACE_FIELDS;

/**
 * The base of the panels that make up a scene's own user interface, and of the widgets in them. Elements are data: the
 * viewer draws and drives them, and follows their changes.
 */
export abstract class UserInterface<
  Settings extends WidgetSettings = WidgetSettings,
> extends ObjectNode<UIChange> {
  static readonly entityType = EXPRESSION_ENTITY_TYPE.UI;

  abstract override readonly type: UserInterfaceType;
  private objectListParent: Plugin | null = null;
  private referenceObject: LibraryObject | null = null;
  private visible = true;
  private expanded = true;
  private pSettings: Settings | null = null;

  // The tree holds nothing but elements.
  declare parent: UserInterface | null;
  declare children: UserInterface[];
  declare getType: () => UserInterfaceType;
  declare getParent: () => UserInterface | null;
  declare getChildren: () => UserInterface[];
  declare getChildById: (id: string) => UserInterface | undefined;
  declare forEachParent: (visit: (parent: UserInterface) => void) => void;
  declare findChildAndThis: (test: (element: UserInterface) => boolean) => UserInterface | null;
  declare forEachChildAndThis: (
    visit: (element: UserInterface) => void,
    canContinue?: (element: UserInterface) => boolean,
    recursionType?: RecursionType,
  ) => void;

  /** Installs the settings, so their hooks run before the fields of subclasses exist. */
  constructor(
    databaseId: string | null | undefined,
    private name: string,
    settings: Settings,
    instanceId?: string | null,
  ) {
    super(databaseId, instanceId);
    this.settings = settings;
    this.setContext({ self: this });
  }

  /** A new element of the kind with ids and settings of its own, and with copies of the children. */
  clone(): this {
    const Element = this.constructor as new (settings: Settings) => this;
    const clone = new Element(this.settings.clone());
    clone.copy(this);
    return clone;
  }

  /** Copies what `clone` doesn't pass to the constructor. The element isn't added to the other's parent. */
  copy(other: UserInterface): void {
    this.children = [];
    const isPanel = other.type === userInterfaceObjects.CUSTOMIZER;
    for (const child of other.children) {
      const clone = child.clone();
      this.setChild(clone);
      if (isPanel && clone.canHaveReferenceObject()) clone.setReferenceObject(child.referenceObject);
    }
    this.parent = other.parent;
    this.objectListParent = other.objectListParent;
    this.name = other.name;
    this.visible = other.visible;
    this.sigChange.emit({ self: this, type: null });
  }

  /** The same kind with equal settings and as many children. */
  equals(other: UserInterface): boolean {
    return (
      other.type === this.type &&
      this.settings.equals(other.settings as Settings) &&
      this.children.length === other.children.length
    );
  }

  emit({ type, data }: { readonly type: UIChangeType; readonly data?: unknown }): void {
    this.sigChange.emit({ self: this, type, data });
  }

  // Settings

  get settings(): Settings {
    return this.pSettings as Settings; // installed by the constructor
  }

  /** Ignores a missing value. */
  set settings(settings: Settings | null | undefined) {
    if (!settings) return;
    this.pSettings?.sigChange.disconnect(this.changedSettings, this);
    this.pSettings = settings;
    settings.sigChange.connect(this.changedSettings, this);
    this.onSettingsNewInstance(settings);
    this.emit({ type: UIChangeType.SETTINGS, data: "instance" });
  }

  hasSettings(): boolean {
    return this.pSettings !== null;
  }

  /** A copy; pass it to `setSettings` to apply changes. */
  getSettings(): Settings {
    return this.settings.clone().setType(SettingsType.GET__DATA_TRANSFER);
  }

  setSettings(settings: Settings): void {
    this.settings.copy(settings);
  }

  onSettingsNewInstance(_settings: Settings): void {}

  /** Called for a change of the settings before the element emits it. */
  onSettingsChange(_change: SettingsChange): void {}

  canHaveFont(): boolean {
    return MIXIN_TYPE.FONT in this.settings;
  }

  private changedSettings(change: SettingsChange): void {
    const data = "data" in change ? change.data : undefined;
    this.onSettingsChange("s" in change ? change.s : change);
    this.emit({ type: data === "binary" ? UIChangeType.SETTINGS_BINARY : UIChangeType.SETTINGS, data });
  }

  // Name and flags

  getName(): string {
    return this.name;
  }

  setName(name: string): void {
    if (name === this.name) return;
    this.name = name;
    this.emit({ type: UIChangeType.NAME });
  }

  isVisible(): boolean {
    return this.visible;
  }

  setVisible(visible: boolean): void {
    if (visible === this.visible) return;
    this.visible = visible;
    this.sigChange.emit({ self: this, type: UIChangeType.VISIBILITY });
  }

  /** Whether the element is visible, which also requires its ancestors and the object that it is listed under to be. */
  isEffectivelyVisible(): boolean {
    return (
      this.isVisible() &&
      (this.objectListParent?.isEffectivelyVisible() ?? true) &&
      (this.parent?.isEffectivelyVisible() ?? true)
    );
  }

  /** Whether an outline unfolds the element. */
  isExpanded(): boolean {
    return this.expanded;
  }

  setExpanded(expanded: boolean): void {
    if (expanded === this.expanded) return;
    this.expanded = expanded;
    this.emit({ type: UIChangeType.EXPAND });
  }

  // Tree

  getRootParent(): UserInterface {
    return this.parent?.getRootParent() ?? this;
  }

  getChildByType(types: UserInterfaceType | readonly UserInterfaceType[]): UserInterface[] {
    const wanted = [types].flat();
    return this.children.filter(({ type }) => wanted.includes(type));
  }

  /** All descendants, each before its own. */
  getChildrenRecursive(): UserInterface[] {
    const descendants: UserInterface[] = [];
    this.forEachChildAndThis((element) => {
      if (element.getDatabaseId() !== this.getDatabaseId()) descendants.push(element);
    });
    return descendants;
  }

  /** Appends the child when no position is given. The caller has removed it from its former parent. */
  setChild(child: UserInterface, insertBefore: UserInterface | null = null): void {
    if (child.parent === this && this.children.includes(child)) return;
    const place = this.children.findIndex((other) => other.getDatabaseId() === insertBefore?.getDatabaseId());
    this.children.splice(place < 0 ? this.children.length : place, 0, child);
    child.setParent(this);
    this.emit({ type: UIChangeType.SET_CHILD, data: child });
  }

  /** Skips elements that aren't children. */
  unsetChildren(children: readonly UserInterface[]): void {
    // The caller may have passed our own list.
    for (const child of [...children]) {
      const place = this.children.indexOf(child);
      if (place < 0) continue;
      this.children.splice(place, 1);
      child.setParent(null);
      this.emit({ type: UIChangeType.UNSET_CHILD, data: child });
    }
  }

  // Links into the scene

  /** The group of the scene that a panel is listed under. All elements of a panel hold it. */
  getObjectListParent(): Plugin | null {
    return this.objectListParent;
  }

  setObjectListParent(group: Plugin | null, undoredo?: UndoRedo | null): this {
    const former = this.objectListParent;
    if (group === former) return this;
    const step = this.atomicSetObjectListParent;
    runStep(undoredo, new Command(this, step, [group], step, [former]));
    return this;
  }

  atomicSetObjectListParent(group: Plugin | null): void {
    if (group?.getDatabaseId() === this.objectListParent?.getDatabaseId()) return;
    this.forEachChildAndThis((element) => {
      element.objectListParent = group;
    });
    this.emit({ type: UIChangeType.SET_OBJECT_LIST_PARENT, data: group });
  }

  canHaveReferenceObject(): boolean {
    return false;
  }

  /** What a widget reads or drives. */
  getReferenceObject(): LibraryObject | null {
    return this.referenceObject;
  }

  /** Returns whether the reference changed. */
  setReferenceObject(object: LibraryObject | null, undoredo?: UndoRedo | null): boolean {
    if (!this.canHaveReferenceObject()) {
      console.error(
        `UI of type '${this.constructor.name}' cannot have a reference object! To change it set 'canHaveReferenceObject' to return 'true'`,
      );
      return false;
    }
    const former = this.referenceObject;
    if (object === former) return false;
    const step = this.atomicSetReferenceObject;
    runStep(undoredo, new Command(this, step, [object], step, [former]));
    return true;
  }

  atomicSetReferenceObject(object: LibraryObject | null): boolean {
    const former = this.referenceObject;
    if (object === former) return false;
    this.referenceObject = object;
    this.emit({ type: UIChangeType.OBJECT_REFERENCE, data: { old: former, new: object } });
    return true;
  }

  // States and expressions

  /** The element's fields in a configurator state; none of them can be animated. */
  getCurrentStatePairs(isAnimationMode = false): [field: string, value: boolean][] {
    return isAnimationMode ? [] : [[VISIBILITY, this.visible]];
  }

  override setStateField(key: string, value: unknown): void {
    if (key === VISIBILITY) this.setVisible(value as boolean);
  }

  override getStateField(key: string): boolean | null {
    return key === VISIBILITY ? this.visible : null;
  }

  get derivationKeys(): readonly string[] {
    return DERIVATION_KEYS;
  }

  deriveValueForExpression(key: string): string | number {
    if (key === "name") return this.name;
    if (key === "index") return 0;
    throw new Error("Unknown property on 'User Interface'");
  }

  getExpressions(): Expression[] {
    return [];
  }

  setContext(context: ExpressionContext): this {
    for (const expression of this.getExpressions()) expression.context = context;
    return this;
  }
}
