/*
 * Saves and loads bones through the general object serializer, with an empty field table and UV
 * mapping reading turned off, supplying only new instances and default settings.
 */
import { BoneObject, BoneSettings } from "../../scene/meshes/boneObject";
import { ObjectSerializer } from "./objectSerializer";

export class BoneObjectSerializer extends ObjectSerializer<BoneObject> {
  constructor() {
    super([], { readsUVMapping: false });
  }

  makeInstance(id: string, settings?: BoneSettings | null, instanceId?: string | null): BoneObject {
    return new BoneObject(undefined, id, settings ?? undefined, instanceId);
  }

  override makeSettingsInstance(): BoneSettings {
    return new BoneSettings();
  }
}
