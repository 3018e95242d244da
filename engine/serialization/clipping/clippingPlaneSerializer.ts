/*
 * Saves clipping planes as plain settings without binaries, and loads them in two steps. Materials
 * and the target selection are stored as indexes into two separate lists of the node, so a saved
 * index has meaning just with its own list. `deserialize` restores the common fields, the switch
 * and the materials from the node dependencies. `loadReferences` sets the target from the
 * reference dependencies, and until it runs the target is not restored.
 */
import { MaterialInterface } from "../../materials/materialInterface";
import { ClippingPlane } from "../../objects/clipping/clippingPlane";
import { ClippingPlaneSettings } from "../../objects/clipping/clippingPlaneSettings";
import { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import type { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { type Binaries, type Dependencies, getDependency, getOrAddDependencyIndex } from "../nodeRecord";
import { readSwitch } from "../records/fieldTable";
import {
  deserializeLibraryObject,
  type LibraryObjectNode,
  serializeLibraryObject,
} from "../records/libraryObjectNode";
import { applyMaterialList } from "../records/materialListRecord";
import { LibraryObjectSerializer, type SerializedObject } from "../serializer";

interface ClippingPlaneRecord {
  /** Into `referenceDependencies`. */
  readonly targetSelection?: number;
  readonly useTargetMaterial?: boolean;
  /** Into `nodeDependencies`. */
  readonly material?: number;
  readonly materialList?: readonly number[];
}

/**
 * A node without settings is read as an empty record, so each field falls back on its default.
 */
const getRecord = (node: LibraryObjectNode) => (node.settings ?? {}) as ClippingPlaneRecord;

export class ClippingPlaneSerializer extends LibraryObjectSerializer<ClippingPlane> {
  serialize(
    _tracker: FileStatisticsTracker,
    plane: ClippingPlane,
    _serializeBinaryData?: boolean,
    _helper?: DataSerializerHelper,
    nodeDependencies?: readonly string[],
  ): SerializedObject<LibraryObjectNode> {
    // The node must exist before the settings are built, as the indexes below refer to its two
    // dependency lists.
    const node = serializeLibraryObject(plane, nodeDependencies);
    const serializeMaterial = (material: MaterialInterface | null) =>
      getOrAddDependencyIndex(material, node.nodeDependencies);
    // `satisfies` checks the keys against the record that loading uses, so renaming a field on one
    // side fails to compile.
    node.settings = {
      targetSelection: getOrAddDependencyIndex(plane.getTargetSelection(), node.referenceDependencies),
      useTargetMaterial: plane.settings.useTargetMaterial,
      material: serializeMaterial(plane.getActiveMaterial(false)),
      materialList: plane.getMaterialList().map(serializeMaterial),
    } satisfies ClippingPlaneRecord;
    return { node, binaryDependencies: [] };
  }

  deserialize(
    node: LibraryObjectNode,
    plane: ClippingPlane,
    _binaries?: Binaries,
    nodeDependencies: Dependencies = [],
  ): void {
    const { useTargetMaterial, material, materialList } = getRecord(node);
    // An absent index is passed on as undefined, and `MaterialInterface` names the class that the
    // dependency should have.
    const deserializeMaterial = (index?: number) => getDependency(nodeDependencies, index, MaterialInterface);
    deserializeLibraryObject(plane, node);
    plane.settings.useTargetMaterial = readSwitch(useTargetMaterial, false);
    // A node without a list gives null, which differs from an empty stored list, which stays `[]`.
    // The active material is passed separately as `m`.
    applyMaterialList(plane, {
      materialList: materialList?.map(deserializeMaterial) ?? null,
      m: deserializeMaterial(material),
    });
  }

  override loadReferences(node: LibraryObjectNode, plane: ClippingPlane, references: Dependencies): void {
    // Without a stored index, -1 is looked up, which no array has as an element, so the target
    // ends up null.
    const target = references[getRecord(node).targetSelection ?? -1];
    // The class is checked at run time because the list can hold other things; anything but a
    // plugin or a plugin selection clears the target.
    plane.settings.targetSelection =
      target instanceof Plugin || target instanceof PluginSelection ? target : null;
  }

  makeInstance(
    id: string,
    settings?: ClippingPlaneSettings | null,
    instanceId?: string | null,
  ): ClippingPlane {
    // The constructor takes the settings before the id, unlike this method. The second argument is
    // left undefined, and null settings are turned into undefined so that a default can apply.
    return new ClippingPlane(settings ?? undefined, undefined, id, instanceId);
  }

  override makeSettingsInstance(id?: string): ClippingPlaneSettings {
    return new ClippingPlaneSettings(id);
  }
}
