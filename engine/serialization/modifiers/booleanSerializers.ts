/*
 * Stores a boolean operator's operations as a list of numbers that runs parallel to the node's
 * dependencies, and reads them back by position. Nodes below version 1 carry no list, so each
 * child gets the class's default operation and the child order is reversed. The subclasses for
 * retired types differ at most in that default. Operations and flag are set before the base method
 * runs.
 */
import { BooleanOperator, BooleanOperatorSettings } from "../../modifiers/mesh/boolean/booleanOperator";
import { BOOL_OPS, getOperationFromNumber, getOperationNumber } from "../../modifiers/mesh/boolean/boolOps";
import { Plugin } from "../../scene/plugin/plugin";
import type { Binaries, Dependencies } from "../nodeRecord";
import { readSwitch, type StoredRecord } from "../records/fieldTable";
import type { LibraryObjectNode } from "../records/libraryObjectNode";
import { serializeMeshCommon } from "../records/meshCommonRecord";
import { type ModifierFormat, ModifierSerializer } from "./modifierSerializer";

/** Nodes without a version have none of these. There is no settings id: every loaded operator has settings of its own. */
interface BooleanRecord {
  readonly version?: number;
  /** One number for each child among the node's dependencies. */
  readonly booleanOperators?: readonly unknown[];
  readonly separateByMaterial?: boolean;
}

export class BooleanOperatorSerializer extends ModifierSerializer<BooleanOperator> {
  protected readonly format: ModifierFormat<BooleanOperator> = {
    object: BooleanOperator,
    settings: BooleanOperatorSettings,
    fields: [],
  };
  /** That of every child of a node without a version. */
  protected readonly defaultOperation: BOOL_OPS = BOOL_OPS.A_MINUS_B;

  /**
   * Builds the whole record itself, because the format's field table is empty.
   */
  protected override writeSettings(operator: BooleanOperator, node: LibraryObjectNode): StoredRecord {
    // Follows the node's dependencies instead of the operator's children, so a partial save stays
    // aligned: with operations 0, 1, 3 and only the last two children listed, it writes [1, 3]. An
    // id that is no child is dropped.
    const children = node.nodeDependencies.flatMap((id) => operator.getChildById(id) ?? []);
    return {
      meshCommon: serializeMeshCommon(operator),
      version: 1,
      booleanOperators: children.map((child) => getOperationNumber(operator.getOperation(child))),
      separateByMaterial: operator.settings.separateByMaterial,
    };
  }

  override deserialize(
    node: LibraryObjectNode,
    operator: BooleanOperator,
    _binaries?: Binaries,
    dependencies: Dependencies = [],
  ): void {
    const { version = 0, booleanOperators, separateByMaterial } = (node.settings ?? {}) as BooleanRecord;
    const isCurrent = version >= 1;
    const operations = isCurrent
      ? (booleanOperators ?? []).map(getOperationFromNumber)
      : dependencies.map(() => this.defaultOperation);
    operator.lockForDeserialization();
    // A dependency that is absent or no Plugin is skipped without shifting the others. Children
    // beyond a short list get no entry, and getOperation decides for them: [1] over three children
    // is written back as [1, 2, 2].
    operations.forEach((operation, i) => {
      const child = dependencies[i];
      if (child instanceof Plugin) operator.operatorTypeMap.set(child, operation);
    });
    // Set on the live settings before the base method takes its copy, so that the copy handed to
    // setSettings carries the flag.
    if (isCurrent) operator.settings.separateByMaterial = readSwitch(separateByMaterial, false);
    else operator.reverseChildren();
    super.deserialize(node, operator);
  }
}

// The retired types are read into operators, and saved as such.

export class BooleanUnionOperatorSerializer extends BooleanOperatorSerializer {
  /**
   * Applies only below version 1; a versioned node of this type uses its own numbers.
   */
  protected override readonly defaultOperation = BOOL_OPS.UNION;
}

export class BooleanIntersectionOperatorSerializer extends BooleanOperatorSerializer {
  protected override readonly defaultOperation = BOOL_OPS.INTERSECTION;
}

export class BooleanSubtractOperationSerializer extends BooleanOperatorSerializer {}
