/*
 * Describes the saved state of a project as checks that other requests can reuse. `projectStates`
 * covers a list of loose records, and `sceneConfiguration` embeds it beside what plays, is paused,
 * is highlighted or is disabled. A wrong type throws at the first field that has it, with that
 * field's path.
 */
import {
  arrayOf,
  boolean,
  type Check,
  each,
  number,
  object,
  optional,
  partial,
  string,
  vector,
} from "./checks";

/**
 * No field is required, so `{}` passes, but a `duration` of "2" fails, since text isn't converted.
 */
export const projectStates = arrayOf(
  partial({
    ...each("variant variant_instanceId active_object active_object_instanceId", string),
    ...each("object object_instanceId active_material active_material_instanceId", string),
    ...each("name relativeTo relative_to_instanceId transformation transformation_instanceId", string),
    ...each("material color_texture opacity_texture emission_texture target_instanceId", string),
    ...each("visible billboard", boolean),
    duration: number,
  }),
);

/**
 * The names stay optional even beside required fields: `{ time: 1.5 }` passes for a playing
 * animation, `{ name: "Spin" }` doesn't.
 */
const namedRecords = (required: Record<string, Check> = {}) =>
  arrayOf(object(required, each("name instanceId object_instanceId", string)));

/**
 * Entries of the sound lists may be null, as each goes through `optional`.
 */
export const sceneConfiguration = object(
  { projectStates },
  {
    activeCamera: string,
    ...each("playingAnimations pausedAnimations pausedTextures", namedRecords({ time: number })),
    playingTextures: namedRecords(),
    highlightedObjects: namedRecords({
      highlightSettings: object({ color: vector }, each("opacity weight", number)),
    }),
    disabledInteractions: namedRecords({ disabled: boolean }),
    ...each("playingSounds pausedSounds", arrayOf(optional(string))),
    variables: namedRecords({ currentValue: string }),
  },
);
