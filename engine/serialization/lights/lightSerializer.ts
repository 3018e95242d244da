/*
 * Writes and reads a light by means of a list of fields, so a kind of light is described by its
 * class, its settings class and that list. Writing runs the fields over the settings and the
 * light; reading lets them fill new settings, which the light then receives.
 */
import type { Light } from "../../scene/lights/light";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { readFields, writeFields } from "../records/fieldTable";
import {
  deserializeLibraryObject,
  type LibraryObjectNode,
  serializeLibraryObject,
} from "../records/libraryObjectNode";
import { LibraryObjectSerializer, type SerializedObject } from "../serializer";
import type { LightField } from "./lightFields";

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
    const settings = writeFields(this.fields, light.settings, light);
    return { node: { ...serializeLibraryObject(light), settings }, binaryDependencies: [] };
  }

  deserialize(serializedObject: LibraryObjectNode, light: Kind): void {
    // Has to come before the fields: a target in the oldest layout is a pose relative to the
    // node's transform, which must be on the light by then.
    deserializeLibraryObject(light, serializedObject);
    // An older layout wraps the record in an array.
    const [record] = [serializedObject.settings].flat();
    // The fields fill new settings rather than those of the light, which other lights may share.
    // If a field throws, setSettings isn't reached.
    light.setSettings(readFields(this.fields, record, this.makeSettingsInstance(), light));
  }

  makeInstance(id: string, settings?: Kind["settings"] | null, instanceId?: string | null): Kind {
    // The name is left undefined, which gives the light the name of its kind, such as "Spot
    // Light".
    return new this.LightKind(settings ?? undefined, undefined, id, instanceId);
  }

  override makeSettingsInstance(id?: string): Kind["settings"] {
    return new this.Settings(id);
  }
}
