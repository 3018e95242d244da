import { EXPRESSION_ENTITY_TYPE } from "../../expressions/expressionEntity";
import { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import {
  DEFAULT_TRIGGER_TYPE,
  getAllowedReference,
  getObjectDefaults,
  interactionTriggerDefaults,
} from "./interactionDefaults";
import { InteractionElement } from "./interactionElement";
import type { InteractionTriggerType } from "./interactionTypes";
import { isSameReference, type ObjectReference, type ObjectTest } from "./objectReference";

/** Something that happened in the scene, to be matched against triggers. */
export interface TriggerEvent {
  readonly type: InteractionTriggerType;
  readonly object?: ObjectReference | null;
  readonly subObject?: ObjectReference | null;
}

/** The scene objects that stand in for the references of some parts. A `Map` is one. */
export interface Replacements<Part> {
  has(part: Part): boolean;
  get(part: Part): Plugin | null | undefined;
}

export class InteractionTrigger extends InteractionElement {
  static readonly entityType = EXPRESSION_ENTITY_TYPE.TRIGGER;

  private pType: InteractionTriggerType;
  private pObject: ObjectReference;
  private pSubObject: ObjectReference | undefined;

  /** Takes the reference as given, whether or not the type allows its kind. */
  constructor(
    type?: InteractionTriggerType | null,
    object?: ObjectReference | null,
    subObject?: ObjectReference | null,
  ) {
    super();
    this.pType = type ?? DEFAULT_TRIGGER_TYPE;
    this.pObject = { ...(object ?? getObjectDefaults(interactionTriggerDefaults, this.pType).object) };
    this.pSubObject = subObject ?? undefined;
  }

  get type(): InteractionTriggerType {
    return this.pType;
  }

  /** Resets the reference and the sub-object. */
  set type(value: InteractionTriggerType | null | undefined) {
    const type = value ?? DEFAULT_TRIGGER_TYPE;
    if (type !== this.pType) this.assign(type, getObjectDefaults(interactionTriggerDefaults, type).object);
  }

  get object(): ObjectReference {
    return { ...this.pObject };
  }

  /** A kind that the type doesn't allow gives the default reference. Clears the sub-object. */
  set object(value: ObjectReference | null | undefined) {
    const defaults = getObjectDefaults(interactionTriggerDefaults, this.pType);
    const object = value && value.type === undefined ? value : getAllowedReference(defaults, value);
    if (!isSameReference(object, this.pObject)) this.assign(this.pType, object);
  }

  /** Narrows a pointer trigger on a switcher widget to one of its entries, or with `ANY` to any entry. */
  get subObject(): ObjectReference | undefined {
    return this.pSubObject;
  }

  set subObject(value: ObjectReference | null | undefined) {
    if (!value || (this.pSubObject && isSameReference(value, this.pSubObject))) return;
    this.assign(this.pType, this.pObject, value);
  }

  clone(): InteractionTrigger {
    return new InteractionTrigger(this.pType, this.pObject, this.pSubObject);
  }

  copy(other: InteractionTrigger): void {
    if (!this.equals(other)) this.assign(other.pType, other.pObject, other.pSubObject);
  }

  equals(other: InteractionTrigger): boolean {
    return (
      this.pType === other.pType &&
      this.pSubObject === other.pSubObject &&
      isSameReference(this.pObject, other.pObject)
    );
  }

  isValid(test?: ObjectTest): boolean {
    const { type, data } = this.pObject;
    if (!("data" in this.pObject) || type === "CANVAS" || type === "BACKGROUND" || type === "XR_SESSION_DATA")
      return true;
    return Boolean(data) && (test?.(data) ?? true);
  }

  /** Whether the event fires this trigger. A trigger replaced by no object matches every object. */
  matches(event: TriggerEvent, replacements?: Replacements<InteractionTrigger>, test?: ObjectTest): boolean {
    if (event.type !== this.pType || !this.isValid(test)) return false;
    const own: ObjectReference = replacements?.has(this)
      ? { type: "PLUGIN", data: replacements.get(this) }
      : this.pObject;
    const { object, subObject } = event;
    if (own.data instanceof PluginSelection && object?.type === "PLUGIN") {
      return object.data instanceof Plugin && own.data.contains(object.data);
    }
    const isUnset = own.type === "PLUGIN" && "data" in own && !own.data;
    const objectMatches = !object || isSameReference(own, object) || (isUnset && object.type !== undefined);
    return objectMatches && this.matchesSubObject(subObject);
  }

  private matchesSubObject(subObject: ObjectReference | null | undefined): boolean {
    const own = this.pSubObject;
    if (!own || !subObject) return !own && !subObject;
    return own.type === "ANY" || isSameReference(own, subObject);
  }

  private assign(type: InteractionTriggerType, object: ObjectReference, subObject?: ObjectReference): void {
    this.pType = type;
    this.pObject = { ...object };
    this.pSubObject = subObject;
    this.signal?.emit();
  }
}
