/*
 * Replaces a retired UV projection node with an empty group that carries the projection itself.
 * The base class reads the common node data with an empty field table, after which the stored
 * matrix is split into the position, orientation and scale of the projection.
 */
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { isOneOf } from "../../interactions/model/interactionTypes";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { ProjectionType, type UV0Projection } from "../../scene/uvProjection/uv0Projection";
import { getRequired } from "../records/getRequired";
import type { LibraryObjectNode } from "../records/libraryObjectNode";
import { deserializeMatrix4 } from "../records/valueEncodings";
import { ObjectSerializer } from "./objectSerializer";

interface UVProjectionRecord {
  readonly simpleDeformSettings?: { readonly type: UV0Projection["type"] };
  readonly helperMatrix?: readonly number[];
}

/** Reads the retired modifier that projected UVs into a group with that projection. */
export class UVProjectionSerializer extends ObjectSerializer<EmptyObject> {
  constructor() {
    // The projection is built from the settings below, so the base class is told not to read a UV
    // mapping from the node.
    super([], { readsUVMapping: false });
  }

  override deserialize(node: LibraryObjectNode, group: EmptyObject): void {
    super.deserialize(node, group);
    const record = node.settings as UVProjectionRecord;
    const [position, orientation, scale] = [new Vector3(), new Quaternion(), new Vector3()];
    // A diagonal of 2, 3, 4 with the translation 5, 6, 7 gives the scale (2, 3, 4) and the
    // position (5, 6, 7).
    deserializeMatrix4(new Matrix4(), getRequired(record, "helperMatrix")).decompose(
      position,
      orientation,
      scale,
    );
    const { type } = getRequired(record, "simpleDeformSettings");
    // An unknown projection type leaves a plain group without a projection.
    if (!isOneOf(ProjectionType, type)) return;
    group.setUV0Projection({ type, align: "z", transform: { position, orientation, scale } });
  }

  /** The group is a new node, so it doesn't take the stored id. */
  makeInstance(): EmptyObject {
    return new EmptyObject();
  }
}
