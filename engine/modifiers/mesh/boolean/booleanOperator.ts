/*
 * Holds a modifier that turns its child objects into new pieces by boolean operations. A map keyed
 * by child holds the operations, and it is matched with the children when they change or when a
 * stored node has been restored. When a result is due, the flattened geometries of the visible
 * children are checked and handed to the WebAssembly module, whose meshes become pieces. While
 * that module is loading, or when the check or the evaluation fails, the pieces computed before
 * are returned again. Restoring needs an order: the operations are entered under a lock, the
 * children follow, and then the two are matched.
 */
import { notifications } from "../../../core/messages/notifications";
import type { FlattenedGeometryBake, GeometryBake } from "../../../core/model/geometryBake";
import { sceneObjects, sceneObjectsUiNames } from "../../../core/model/sceneObjects";
import { copyFields, withFields } from "../../../core/settings/fields";
import { Signal } from "../../../core/signal";
import { UV_TYPE } from "../../../geometry/geometry";
import { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import type { Plugin, PluginError } from "../../../scene/plugin/plugin";
import { PluginChangeType } from "../../../scene/plugin/pluginEnums";
import { Modifier } from "../../modifier";
import { ModifierSettings } from "../../modifierSettings";
import { createPiece, type Piece } from "../../piece";
import { normalizeBooleanError } from "./booleanErrors";
import { type BooleanMesh, type BooleanOperand, WebAssemblyModuleBoolean } from "./booleanModule";
import { BOOL_OPS, getOperationFromNumber, getOperationNumber } from "./boolOps";
import { validateBooleanInput } from "./validateBooleanInput";

export class BooleanOperatorSettings extends withFields(ModifierSettings, { separateByMaterial: false }) {
  /** Emits also when nothing differs. */
  override copy(other: BooleanOperatorSettings): void {
    copyFields<BooleanOperatorSettings>(this, other);
    this.sigChange.emit(this);
  }
}

/** The operations that users can choose, by their labels. */
const NAMED_OPERATIONS: ReadonlyMap<string, BOOL_OPS> = new Map([
  ["Subtract", BOOL_OPS.A_MINUS_B],
  ["Intersection", BOOL_OPS.INTERSECTION],
  ["Union", BOOL_OPS.UNION],
]);

/**
 * Combines its visible children. The last is the base, and the others are applied to it from back to front, each with its
 * own operation. Input that can't be combined leaves the former result in place.
 */
export class BooleanOperator extends Modifier<BooleanOperatorSettings, QeltBufferGeometry> {
  override readonly sigError = new Signal<PluginError>();
  static readonly getOperationNumber = getOperationNumber;
  static readonly getOperationFromNumber = getOperationFromNumber;

  override type: string = sceneObjects.BOOLEAN_OPERATOR;
  readonly operatorTypeMap = new Map<Plugin, BOOL_OPS>();
  /** A stored node's operations are known, and its children are still being attached. */
  isDeserializationLock = false;
  isReverseChildren = false;

  constructor(
    settings = new BooleanOperatorSettings(),
    name: string = sceneObjectsUiNames.BOOLEAN,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
    this.sigChange.connect(({ type }) => {
      if (type === PluginChangeType.DEFAULT) this.manageChildren();
    });
  }

  override copy(other: BooleanOperator): void {
    super.copy(other);
    // The map is keyed by object, so the other node's entries can't be taken over as they are.
    // They are paired by position, which needs `super.copy` to have given this node its children
    // in the same order.
    other.children.forEach((child, i) => {
      this.operatorTypeMap.set(this.children[i], other.getOperation(child));
    });
    this.needsUpdate = true;
  }

  override canModifyChildren(): boolean {
    return true;
  }

  override isGenerative(): boolean {
    return true;
  }

  override hasStoredBake(): boolean {
    return true;
  }

  // The children's operations

  getOperation(child: Plugin): BOOL_OPS {
    // A child without an entry subtracts. The base has an entry too, but `computePieces` doesn't
    // read it while that child is the base.
    return this.operatorTypeMap.get(child) ?? BOOL_OPS.A_MINUS_B;
  }

  getOperatorOfChild(childId: string): BOOL_OPS | null {
    const child = this.findOperand(childId);
    return child ? this.getOperation(child) : null;
  }

  /** Takes "Subtract", "Intersection" or "Union"; any other name leaves the operation. */
  refreshChildrenOperator(childId: string, operationName: string): void {
    const child = this.findOperand(childId);
    const operation = NAMED_OPERATIONS.get(operationName);
    if (child && operation) this.operatorTypeMap.set(child, operation);
    this.invalidate();
  }

  override rememberRole(child: Plugin): () => void {
    // Captured now and not looked up later, since `manageChildren` deletes the entry once the
    // child has another parent. The returned function puts it back.
    const operation = this.operatorTypeMap.get(child);
    if (!operation) return super.rememberRole(child);
    return () => {
      this.operatorTypeMap.set(child, operation);
      this.invalidate();
    };
  }

  private findOperand(id: string): Plugin | undefined {
    return [...this.operatorTypeMap.keys()].find((child) => child.getDatabaseId() === id);
  }

  lockForDeserialization(): void {
    this.isDeserializationLock = true;
  }

  /** Older nodes list their children the other way round. They are turned once all are attached. */
  reverseChildren(): void {
    this.isReverseChildren = true;
  }

  /** Keeps one operation for each child. */
  manageChildren(): void {
    const operations = this.operatorTypeMap;
    if (this.isDeserializationLock) {
      // With three stored operations, the first and second child leave the lock in place, and the
      // third releases it.
      if (operations.size === this.children.length) this.unlock();
      return;
    }
    // While the children are being turned they are detached for a moment. Matching now would
    // delete their operations, and they would come back as subtractions.
    if (this.isReverseChildren) return;
    for (const child of this.children) operations.set(child, this.getOperation(child));
    // Deleting the current key doesn't disturb the iteration of a Map.
    for (const child of operations.keys()) if (child.parent !== this) operations.delete(child);
  }

  private unlock(): void {
    // Must come first: `manageChildren` below would otherwise find the lock with matching counts
    // and call this method again without end.
    this.isDeserializationLock = false;
    if (this.isReverseChildren) {
      // `toReversed` makes a copy, so the list survives `unsetChildren`. The flag is cleared after
      // the last child is attached, which keeps `manageChildren` out until then.
      const reversed = this.children.toReversed();
      this.unsetChildren();
      for (const child of reversed) this.setChild(child);
      this.isReverseChildren = false;
    }
    this.manageChildren();
  }

  // Result

  /** A node whose children didn't all load is complete by the time its result is needed. */
  override updateResult(ignoreVisibility = false): void {
    // With fewer children than stored operations, the count that `manageChildren` waits for isn't
    // reached. Unlocking here drops the entries of those that didn't arrive.
    if (this.isDeserializationLock) this.unlock();
    super.updateResult(ignoreVisibility);
  }

  protected bakeChild(child: Plugin, ignoreVisibility: boolean): GeometryBake[] {
    return child.getBakedBufferGeometries({ ignoreVisibility, ignoreHiddenTransformation: true });
  }

  /** After a failure, the next change tries again. */
  protected override async loadModules(): Promise<void> {
    if (WebAssemblyModuleBoolean.isReady()) return;
    await this.loadModule(WebAssemblyModuleBoolean, { onError: (error) => this.reportError(error) });
  }

  protected computePieces(): readonly Piece[] {
    // `filter` returns a new array, so `reverse` leaves the children's own order alone. Children
    // A, B, C give the base C, to which first B and then A is applied; with C hidden, B is the
    // base.
    const [baseChild, ...others] = this.children.filter((child) => child.isVisible()).reverse();
    if (!baseChild) return this.pieces;
    const module = WebAssemblyModuleBoolean.getSync();
    if (!module) {
      void this.loadModules();
      return this.pieces;
    }
    const leaves = this.childToFlattenedBakedGeometries;
    const base = leaves.get(baseChild);
    const operands = others.map((child) => ({
      geometries: leaves.get(child),
      operation: getOperationNumber(this.getOperation(child)),
    }));
    // One operand with missing or empty geometry holds back the whole result, not just its own
    // part. Past this line the geometries of all operands exist, which the cast to
    // `BooleanOperand[]` relies on.
    if (!base || validateBooleanInput(base, operands)) return this.pieces;
    try {
      const { separateByMaterial } = this.settings;
      const onOpenMesh = ({ original }: FlattenedGeometryBake) =>
        this.logFailure(`The mesh "${original.name}" isn't closed: it neither cuts nor is cut.`, "warn");
      return module
        .evalBoolean(base, operands as BooleanOperand[], separateByMaterial, onOpenMesh)
        .map(toPiece);
    } catch (error) {
      this.reportError(error);
      return this.pieces;
    }
  }

  private reportError(error: unknown): void {
    const text = notifications.PLUGINS.BOOLEAN.RESULT_ERROR.text();
    this.sigError.emit({ self: this, error: normalizeBooleanError(error), text });
  }
}

function toPiece(
  { positions, normals, uvs, triangulation, source, matrix }: BooleanMesh,
  index: number,
): Piece {
  const geometry = new QeltBufferGeometry();
  geometry.vertices = positions;
  geometry.normals = normals;
  geometry.triangulations = triangulation;
  geometry.uvs.set(UV_TYPE.TEXCOORD0, uvs);
  geometry.createVertexIndices();
  geometry.computeTangents();
  geometry.uvIndices.set(UV_TYPE.TEXCOORD0, geometry.getIndicesFromNgons());
  // The extension goes on a clone, so the source object keeps its own. The index tells apart
  // pieces that come from one source: the first two get `:0` and `:1`.
  return createPiece(source.original.clone().setInstanceIdExtension(`:${index}`), geometry, matrix);
}
