/*
 * Keeps a splat cloud as a scene object and hands it to the renderer together with a version
 * number. Edits never write into the cloud's arrays: they build a new cloud, which replaces the
 * old one and has its centres measured again. Such a replacement also raises the version, empties
 * the hash and emits a change, while filling a new object only stores and measures.
 */
import { Box3, Matrix4 } from "../../core/math";
import { sceneObjects } from "../../core/model/sceneObjects";
import { Plugin } from "../../scene/plugin/plugin";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import { PluginSettings } from "../../scene/plugin/pluginSettings";
import type { RenderCollector } from "../../scene/sceneServices";
import { measureSplats, removeSplats, type SplatData, transformSplats } from "./splatData";

/** A cloud has nothing to set. */
export class GaussianSplatObjectSettings extends PluginSettings {
  clone(): GaussianSplatObjectSettings {
    return new GaussianSplatObjectSettings();
  }

  copy(): void {}

  equals(): boolean {
    return true;
  }
}

/** A captured scene, shown as many small translucent ellipsoids. */
export class GaussianSplatObject extends Plugin<GaussianSplatObjectSettings> {
  override type: string = sceneObjects.GAUSSIAN_SPLAT;
  private splatData: SplatData | null = null;
  /** Of the centres. */
  private readonly localBBox = new Box3();
  private dataVersion = 0;
  private binaryHash = "";

  constructor(
    name = "Gaussian Splat",
    id?: string | null,
    settings = new GaussianSplatObjectSettings(),
    instanceId?: string | null,
  ) {
    super(id, name, settings, instanceId);
  }

  /** Fills a new object: the version and the hash stay, and nothing is emitted. */
  setSplatData(splatData: SplatData): void {
    this.splatData = splatData;
    this.computeLocalBBox();
  }

  /**
   * Without a cloud the box becomes empty, so it adds nothing to a union.
   */
  computeLocalBBox(): void {
    if (this.splatData) measureSplats(this.splatData, this.localBBox);
    else this.localBBox.makeEmpty();
  }

  getSplatData(): SplatData | null {
    return this.splatData;
  }

  /** Rises with every edit; the renderer then uploads the cloud again. */
  getDataVersion(): number {
    return this.dataVersion;
  }

  /** The hash of the binary that was last saved; empty after an edit. */
  getBinaryHash(): string {
    return this.binaryHash;
  }

  setBinaryHash(hash: string): void {
    this.binaryHash = hash;
  }

  clone(): GaussianSplatObject {
    const clone = new GaussianSplatObject(this.name);
    clone.copy(this);
    return clone;
  }

  /** The copy shares the cloud. */
  override copy(other: GaussianSplatObject): void {
    super.copy(other);
    // Sharing works because an edit gives one object a new cloud and leaves the other's alone. The
    // box is copied by value, since measuring overwrites it in place.
    this.splatData = other.splatData;
    this.localBBox.copy(other.localBBox);
    this.binaryHash = other.binaryHash;
  }

  override canHaveMaterial(): boolean {
    return false;
  }

  /**
   * Grows the given box. The local box is cloned first because applying a matrix changes it.
   */
  getBBox(box: Box3, matrix = new Matrix4()): Box3 {
    return box.union(this.localBBox.clone().applyMatrix4(matrix));
  }

  override collectRenderTasks(scene: RenderCollector, parentTransformation: Matrix4): void {
    const { splatData, dataVersion } = this;
    if (!splatData || !this.isEffectivelyVisible()) return;
    scene.addGaussianSplatTask({
      worldMatrix: this.getLocalMatrix().premultiply(parentTransformation),
      splatData,
      objectId: this.databaseId,
      dataVersion,
      editMode: scene.options?.vertices === true && scene.options.activeObject === this,
    });
  }

  /**
   * Bakes the matrix into the splats themselves. Scales are logarithms, so doubling the size adds
   * ln 2, about 0.69, to each.
   */
  override applyMatrixOnSubObjects(matrix: Matrix4): void {
    super.applyMatrixOnSubObjects(matrix);
    if (this.splatData) this.replaceSplats(transformSplats(this.splatData, matrix));
  }

  /**
   * Later splats move down to close the gaps: after deleting 1, the former 2 is 1, so older
   * indices no longer fit. An empty set leaves version and hash untouched.
   */
  deleteSplatPoints(indices: ReadonlySet<number>): void {
    if (this.splatData && indices.size > 0) this.replaceSplats(removeSplats(this.splatData, indices));
  }

  /**
   * The change is emitted last, so that listeners already find the new cloud, version and empty
   * hash.
   */
  private replaceSplats(splatData: SplatData): void {
    this.setSplatData(splatData);
    this.dataVersion++;
    this.binaryHash = "";
    this.emitChange(PluginChangeType.SETTINGS_BINARY);
  }
}
