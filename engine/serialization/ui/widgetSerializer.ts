import type { UserInterface } from "../../ui/model/userInterface";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import type { Binaries, Dependencies } from "../nodeRecord";
import { type Field, readFields, writeFields } from "../records/fieldTable";
import { type PendingBinary, type SerializedObject, UserInterfaceSerializer } from "../serializer";
import {
  deserializeUserInterface,
  serializeUserInterface,
  type UserInterfaceNode,
} from "./userInterfaceNode";

export interface WidgetSaving {
  readonly element: UserInterface;
  /** Writers append to its lists. */
  readonly node: UserInterfaceNode;
  /** The bytes behind the node's `binaryDependencies`. */
  readonly binaries: PendingBinary[];
  readonly helper: DataSerializerHelper;
}

export interface WidgetLoading<Element = UserInterface> {
  readonly element: Element;
  readonly node: UserInterfaceNode;
  readonly binaries: Binaries;
  readonly nodeDependencies: Dependencies;
  readonly helper: DataDeserializerHelper;
}

/** One key of an element's stored `settings`. Readers fill new settings, which the element then copies. */
export type WidgetField<Settings> = Field<Settings, WidgetSaving, WidgetLoading>;

type ElementClass<Kind extends UserInterface> = new (
  settings?: Kind["settings"],
  name?: string,
  id?: string | null,
  instanceId?: string | null,
) => Kind;

/** The serializer of a kind of panel or widget, whose fields are written and read in their order. */
export abstract class WidgetSerializer<Kind extends UserInterface> extends UserInterfaceSerializer<Kind> {
  constructor(
    private readonly Element: ElementClass<Kind>,
    private readonly Settings: new () => Kind["settings"],
    private readonly fields: readonly WidgetField<Kind["settings"]>[],
  ) {
    super();
  }

  serialize(
    _tracker: FileStatisticsTracker,
    element: Kind,
    _serializeBinaryData?: boolean,
    helper = new DataSerializerHelper(),
  ): SerializedObject<UserInterfaceNode> {
    const node = serializeUserInterface(element);
    const binaries: PendingBinary[] = [];
    node.settings = writeFields(this.fields, element.settings, { element, node, binaries, helper });
    return { node, binaryDependencies: binaries };
  }

  deserialize(
    node: UserInterfaceNode,
    element: Kind,
    binaries: Binaries = [],
    nodeDependencies: Dependencies = [],
    helper = new DataDeserializerHelper(),
  ): void {
    deserializeUserInterface(element, node);
    const loading = { element, node, binaries, nodeDependencies, helper };
    this.applySettings(readFields(this.fields, node.settings, this.makeSettingsInstance(), loading), loading);
  }

  /** Hands the read settings to the element. Kinds add here what concerns the element itself. */
  protected applySettings(settings: Kind["settings"], { element }: WidgetLoading<Kind>): void {
    element.setSettings(settings);
  }

  makeInstance(id: string, settings?: Kind["settings"] | null, instanceId?: string | null): Kind {
    return new this.Element(settings ?? undefined, undefined, id, instanceId);
  }

  override makeSettingsInstance(): Kind["settings"] {
    return new this.Settings();
  }
}
