/*
 * Saves and loads groups, whose own data is how they are shown: a visual type and, for axes and
 * boxes, a size. Other types store an empty `visualData`.
 */
import { EmptyObject } from "../../scene/groups/emptyObject";
import { EmptyObjectSettings, EmptyObjectType } from "../../scene/groups/emptyObjectSettings";
import { type Field, inline, plain } from "../records/fieldTable";
import { ObjectSerializer } from "./objectSerializer";

const hasSize = (type: unknown) => type === EmptyObjectType.AXES || type === EmptyObjectType.BOX;

const VISUAL_FIELDS: readonly Field<EmptyObjectSettings>[] = [
  plain("visualType"),
  {
    key: "visualData",
    write: ({ visualType, visualData }) => (hasSize(visualType) ? { size: visualData.size } : {}),
    // Tests the type in the record, not the one in `settings`, so it doesn't depend on
    // `visualType` having been applied first. A size stored with another type is ignored, and a
    // missing one leaves the settings unchanged.
    read: ({ visualType, visualData }, settings) => {
      const { size } = (visualData ?? {}) as { size?: number };
      if (hasSize(visualType) && size !== undefined) settings.visualData = { size };
    },
  },
];

export class EmptyObjectSerializer extends ObjectSerializer<EmptyObject> {
  constructor() {
    super(inline((group: EmptyObject) => group.settings, VISUAL_FIELDS));
  }

  makeInstance(id: string, settings?: EmptyObjectSettings | null, instanceId?: string | null): EmptyObject {
    return new EmptyObject(undefined, id, settings ?? undefined, instanceId);
  }

  override makeSettingsInstance(id?: string): EmptyObjectSettings {
    return new EmptyObjectSettings(EmptyObjectType.GROUP, null, id);
  }
}
