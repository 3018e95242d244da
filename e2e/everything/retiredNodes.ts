import { Matrix4 } from "../../engine/core/math";
import type { RepoNode } from "../../engine/loading/archive/repoNode";
import type { ProjectPayload } from "../../engine/loading/projectPayload";

type Rewrite = (node: RepoNode, payload: ProjectPayload) => object;

/** Nodes without a version list the children of a boolean the other way round. */
const toOldBoolean: Rewrite = ({ data }) => ({
  settings: {},
  childrenDependencyIndices: (data.childrenDependencyIndices as number[]).toReversed(),
});

/** What a node of a current type needs in its data to be one of a type that is only ever read. */
const REWRITES: Record<string, Rewrite> = {
  BOOLEAN_UNION: toOldBoolean,
  BOOLEAN_INTERSECT: toOldBoolean,
  BOOLEAN_SUBTRACT: toOldBoolean,
  LINE_OBJECT: () => ({}),
  UV_PROJECTION: () => ({
    settings: {
      simpleDeformSettings: { type: "plane" },
      helperMatrix: new Matrix4().makeRotationX(Math.PI / 2).multiply(new Matrix4().makeScale(100, 100, 100))
        .elements,
    },
  }),
  IMAGE_PLANE(node, { nodes }) {
    node.binaryDependencies = nodes.find(({ data }) => data.type === "IMAGE")?.binaryDependencies ?? [];
    return {
      settings: { version: 4, width: 100, height: 100, imageName: "Old image", imageDependencyIdx: 0 },
    };
  },
};

/** Gives the objects that are named after a retired type, a light and two interactions the form that older projects have. */
export function retireNodes(payload: ProjectPayload): void {
  for (const node of payload.nodes) {
    if (Object.hasOwn(REWRITES, node.name))
      Object.assign(node.data, REWRITES[node.name](node, payload), { type: node.name });
    if (node.data.type === "POINT_LIGHT") node.category = "light";
    if (node.name === "Old condition")
      Object.assign((node.data.conditions as object[][])[0][0], {
        version: 1,
        additionalData: { operator: "NOT_EQUAL", value: 7 },
      });
    if (node.name !== "Old interaction") continue;
    node.category = "interactions";
    node.referenceDependencies = [...node.nodeDependencies.splice(0), ...node.referenceDependencies];
    node.data = {
      name: node.name,
      triggers: [{ type: "CLICK" }],
      events: [{ type: "TOGGLE_VISIBILITY", objectIndex: 0 }],
    };
  }
}
