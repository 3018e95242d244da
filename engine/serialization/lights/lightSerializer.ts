import type { Light } from "../../scene/lights/light";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import {
  deserializeLibraryObject,
  type LibraryObjectNode,
  serializeLibraryObject,
} from "../records/libraryObjectNode";
import { LibraryObjectSerializer, type SerializedObject } from "../serializer";
import type { LightField, LightRecord } from "./lightFields";

type LightClass<Kind extends Light> = new (
  settings?: Kind["settings"],
  name?: string,
  id?: string | null,
  instanceId?: string | null,
) => Kind;

/** The serializer of a kind of light, whose fields are written and read in their order. */
export abstract class LightSerializer<Kind extends Light> extends LibraryObjectSerializer<Kind> {
  constructor(
    private readonly LightKind: LightClass<Kind>,
    private readonly Settings: new (id?: string) => Kind["settings"],
    private readonly fields: readonly LightField<Kind>[],
  ) {
    super();
  }

  serialize(_tracker: FileStatisticsTracker, light: Kind): SerializedObject<LibraryObjectNode> {
    const settings = Object.fromEntries(this.fields.map((field) => [field.key, field.write(light)]));
    return { node: { ...serializeLibraryObject(light), settings }, binaryDependencies: [] };
  }

  deserialize(serializedObject: LibraryObjectNode, light: Kind): void {
    deserializeLibraryObject(light, serializedObject);
    // An older layout has the record in a list.
    const [record] = [serializedObject.settings].flat() as LightRecord[];
    const settings = this.makeSettingsInstance();
    for (const field of this.fields) field.read?.(record, settings, light);
    light.setSettings(settings);
  }

  makeInstance(id: string, settings?: Kind["settings"] | null, instanceId?: string | null): Kind {
    return new this.LightKind(settings ?? undefined, undefined, id, instanceId);
  }

  override makeSettingsInstance(id?: string): Kind["settings"] {
    return new this.Settings(id);
  }
}
