import { UV_TYPE } from "../../geometry/geometry";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { Selectable } from "../handles/selectable";
import { BufferObject } from "../meshes/bufferObject";
import type { Plugin } from "../plugin/plugin";
import { Selection } from "../selection/selection";
import { SelectionMask } from "../selection/selectionMask";
import { selectConnectedElements } from "./selectConnectedElements";

/**
 * Selects all that is like the selected: the siblings of the selected objects, the handles of the owner or, where the
 * mask only allows elements of its mesh, first the rest of the selected pieces and then the whole mesh.
 */
export function selectAllOfKind(
  candidates: readonly Plugin[],
  selection: Selection,
  mask = new SelectionMask(),
  isUV = false,
): Selection {
  const owner = selection.object;
  if (mask.object) return selectSiblings(candidates, selection);
  const result = new Selection();
  result.object = owner;
  if (owner === null) return result;
  if (mask.subobject) {
    result.addSubObjects(getHandles(owner).filter((handle) => !handle.isGizmo()));
    return result;
  }
  const mesh = owner instanceof BufferObject ? owner.getGeometry() : null;
  if (!(mesh instanceof StructuredGeometry)) return result;
  const elements = (isUV && mesh.getTextureGeometry(UV_TYPE.TEXCOORD0)) || mesh;
  const connected = selectConnectedElements(selection);
  if (hasSameSize(connected, selection)) {
    if (mask.vertex) connected.addVertices(elements.verticesSet);
    if (mask.edge) connected.addEdges(elements.edgesSet);
    if (mask.face) connected.addFaces(elements.facesSet);
  }
  return connected;
}

/** The top of the tree counts as a parent. */
function selectSiblings(candidates: readonly Plugin[], selection: Selection): Selection {
  const result = new Selection();
  const visible = candidates.filter((object) => object.isEffectivelyVisible());
  const parents = new Set(Array.from(selection.getObjects(), (object) => object.getParent()));
  if (parents.size === 0) parents.add(null);
  for (const parent of parents) result.addObjects(visible.filter((object) => object.getParent() === parent));
  return result;
}

function getHandles(owner: Plugin): Selectable[] {
  const handles: Selectable[] = [];
  const getNext = () => owner.getSelectableByIndex(handles.length);
  for (let handle = getNext(); handle !== null; handle = getNext()) handles.push(handle);
  return handles;
}

function hasSameSize(a: Selection, b: Selection): boolean {
  return (
    a.getVertices().size === b.getVertices().size &&
    a.getEdges().size === b.getEdges().size &&
    a.getFaces().size === b.getFaces().size
  );
}
