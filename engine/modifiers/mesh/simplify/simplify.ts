import type { BakedShape, FlattenedGeometryBake, GeometryBake } from "../../../core/model/geometryBake";
import { sceneObjects, sceneObjectsUiNames } from "../../../core/model/sceneObjects";
import { withFields } from "../../../core/settings/fields";
import type { Plugin } from "../../../scene/plugin/plugin";
import { qeltWasmModule } from "../../../scene/qeltWasmModule";
import { MAX_COPIED_FACES } from "../../copyLimit";
import { Modifier } from "../../modifier";
import { ModifierSettings } from "../../modifierSettings";
import { getLeafGeometry, leafToPiece, type Piece } from "../../piece";
import { MAX_RESULT_FACES } from "../polygonCopies";
import { NewSimplifyImpl } from "./newSimplifyImpl";
import { OldSimplifyImpl } from "./oldSimplifyImpl";
import type { SimplifyImpl } from "./simplifyImpl";
import { WebAssemblyModuleSimplify } from "./simplifyModule";

/** It takes ten times as long for a polygon as other modifiers. */
const MAX_INCREMENTAL_POLYGONS = 60_000;

type Leaf = FlattenedGeometryBake<BakedShape>;

export class SimplifySettings extends withFields(ModifierSettings, {
  /** The fraction to remove, from 0 to 1. With NaN, which a node without one has, nothing is removed. */
  numOfVertices: 0.5,
  /** First merges the vertices that lie at exactly the same position. */
  weldPoints: false,
  /** Uses the simplification module instead of the incremental simplifier. */
  newImpl: true,
}) {}

/** Shows its children with fewer vertices. */
export class Simplify extends Modifier<SimplifySettings> {
  override type: string = sceneObjects.SIMPLIFY;
  pImpl = this.createImpl();
  private readonly unchanged = new Map<Plugin, readonly Piece[]>();

  constructor(
    settings = new SimplifySettings(),
    name: string = sceneObjectsUiNames.SIMPLIFY,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  override canModifyChildren(): boolean {
    return true;
  }

  override isRenderInsteadOfChildren(): boolean {
    return false;
  }

  override hasStoredBake(): boolean {
    return this.pieces.length > 0;
  }

  private createImpl(): SimplifyImpl {
    return this.settings.newImpl ? new NewSimplifyImpl() : new OldSimplifyImpl();
  }

  /** Every change starts again from the children's meshes. */
  override onSettingsChange(): void {
    this.pImpl = this.createImpl();
    for (const child of this.children) this.childrenThatNeedUpdate.add(child);
    super.onSettingsChange();
  }

  protected bakeChild(child: Plugin, ignoreVisibility: boolean): GeometryBake<BakedShape>[] {
    return child.getBakedGeometries({ ignoreVisibility });
  }

  protected override takeChild(child: Plugin, ignoreVisibility: boolean): void {
    super.takeChild(child, ignoreVisibility);
    this.prepareChild(child);
  }

  private prepareChild(child: Plugin): void {
    const leaves = this.childToFlattenedBakedGeometries.get(child) ?? [];
    const isIncremental = this.pImpl instanceof OldSimplifyImpl;
    const kept = this.limitClones(leaves, isIncremental ? MAX_RESULT_FACES : MAX_COPIED_FACES);
    const unchanged = new Set(isIncremental ? this.findExcess(child, kept) : []);
    this.unchanged.set(child, [...unchanged].map(leafToPiece));
    this.pImpl.updateOrigGeometries(
      child,
      kept.filter((leaf) => !unchanged.has(leaf)),
      this.settings,
    );
  }

  /** What the incremental simplifier would take too long for. The children before this one count too. */
  private findExcess(child: Plugin, leaves: readonly Leaf[]): readonly Leaf[] {
    const canSimplify = this.limitPolygons(MAX_INCREMENTAL_POLYGONS);
    for (const [other, before] of this.childToFlattenedBakedGeometries) {
      if (other === child) break;
      for (const leaf of before) canSimplify(getLeafGeometry(leaf));
    }
    return leaves.filter((leaf) => !canSimplify(getLeafGeometry(leaf)));
  }

  protected override forgetChild(child: Plugin): void {
    super.forgetChild(child);
    this.pImpl.removeChild(child);
    this.unchanged.delete(child);
  }

  protected override async loadModules(): Promise<void> {
    if (qeltWasmModule.simplifyMesh || !(this.pImpl instanceof NewSimplifyImpl)) return;
    await this.loadModule(WebAssemblyModuleSimplify, {
      onLoad: ({ simplifyMesh }) => {
        qeltWasmModule.simplifyMesh ??= simplifyMesh;
      },
      onError: (error) => {
        this.fallBack(error);
        this.invalidate();
      },
    });
  }

  protected computePieces(): Piece[] {
    if (this.children.length > 0) void this.loadModules();
    try {
      return this.getResult();
    } catch (error) {
      this.fallBack(error);
      return this.getResult();
    }
  }

  private getResult(): Piece[] {
    return [...this.pImpl.updateOperationResult(this.settings), ...[...this.unchanged.values()].flat()];
  }

  /** Until the settings change, the incremental simplifier replaces a module that is missing or has failed. */
  private fallBack(error: unknown): void {
    this.logFailure(error);
    this.pImpl = new OldSimplifyImpl();
    for (const child of this.childToFlattenedBakedGeometries.keys()) this.prepareChild(child);
  }
}
