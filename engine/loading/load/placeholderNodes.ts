import { createNodeInfo, type NodeData, type NodeInfo } from "../../api/records/nodeInfo";
import { NodeType } from "../../api/records/nodeType";
import { sceneObjects } from "../../core/model/sceneObjects";
import { MaterialPBR } from "../../materials/materialPbr";
import { MaterialSerializer } from "../../serialization/assets/materialSerializer";
import { DataSerializerHelper } from "../../serialization/data/dataSerializerHelper";
import { TextureType } from "../../textures/qeltTexture";

function createPlaceholder(id: string, type: NodeType, name: string, fields: object): NodeInfo {
  // The order matters: `fields` may override the name and the three empty dependency lists above
  // the spread, but not `binaryUrls` or `instanceId` below it.
  const data: NodeData = {
    name,
    nodeDependencies: [],
    binaryDependencies: [],
    referenceDependencies: [],
    ...fields,
    binaryUrls: [],
    instanceId: id,
  };
  return createNodeInfo({ id, type, name, data, instanceId: id, forkedFromId: "", files: [] });
}

/** A hidden, empty group. */
export function createPlaceholderObjectNode(id: string): NodeInfo {
  return createPlaceholder(id, NodeType.MODEL, "[recovered placeholder]", {
    type: sceneObjects.EMPTY_OBJECT,
    visible: false,
    locked: false,
    turnedOn: true,
    translation: [0, 0, 0],
    rotation: [0, 0, 0, 1],
    rotationEuler: [0, 0, 0],
    rotationType: "euler",
    scale: [1, 1, 1],
    expanded: false,
    comments: [],
    uvMapping: null,
    unwrappedUV0Data: null,
    childrenDependencyIndices: [],
    settings: { visualType: "GROUP", visualData: {} },
    primitives: [],
  });
}

export function createPlaceholderMaterialNode(id: string): NodeInfo {
  // A new material goes through the real serializer, so the data has the form that a saved
  // material has.
  const material = new MaterialPBR();
  material.setName("[recovered material]");
  const data = new MaterialSerializer().serialize(material, new DataSerializerHelper());
  return createPlaceholder(id, NodeType.MATERIAL, material.getName(), data);
}

/** A plain grey gradient. */
export function createPlaceholderTextureNode(id: string): NodeInfo {
  // Both stops, at [0.5, 0] and [0.5, 1], have the same grey, so the result is one even colour.
  const colorItems = [0, 1].map((y) => ({ color: [0.5, 0.5, 0.5], position: [0.5, y] }));
  return createPlaceholder(id, NodeType.TEXTURE, "[recovered texture]", {
    type: TextureType.LINEAR_GRADIENT,
    settings: { resolution: 512, colorItems },
  });
}
