import { constants } from "../../core/constants";
import type { Matrix4 } from "../../core/math";
import { isMorphWeightField, morphWeightField, morphWeightIndex } from "../../core/model/stateFields";
import { MATCAP_VIOLET_TEXTURE } from "../../materials/builtInTextures";
import type { MaterialInterface } from "../../materials/materialInterface";
import { MaterialMatcap } from "../../materials/materialMatcap";
import { Plugin } from "../plugin/plugin";
import { PluginChangeType } from "../plugin/pluginEnums";
import { readLocalMatrix } from "../plugin/pluginMatrices";
import type { PluginSettings } from "../plugin/pluginSettings";
import type { StatePair } from "../plugin/pluginStates";
import type { StateValue } from "../plugin/state";
import { getLineMaterial, getXrayMaterial } from "./displayMaterials";
import type { SkinJoint } from "./skinJoint";
import { ViewType } from "./viewType";

const { BOXED, WIRED, SHADED, BAKE_PREVIEW } = ViewType;

/** The base of every object that is drawn as a mesh, either its own or one computed from its children. */
export abstract class MeshObject<
  Settings extends PluginSettings | null = PluginSettings | null,
> extends Plugin<Settings> {
  currentViewType: ViewType = ViewType.TEXTURED;
  /** The angle between faces, in degrees, up to which they look smooth. */
  smoothThreshold: number = constants.LINE_OBJECT.DEFAULT_SMOOTH_THRESHOLD;
  private ownSkinJoints: readonly SkinJoint[] = [];
  /** The local matrix that the rest pose of the skin belongs to; null without a skin, and while it stays in place. */
  private skinnedAt: Matrix4 | null = null;
  /** One for each morph target of the geometry; missing ones are 0. */
  morphWeights: number[] = [];
  private readonly shadingTexture = MATCAP_VIOLET_TEXTURE.texture;
  private ownShadedMaterial: MaterialMatcap | null = null;

  constructor(name?: string, settings?: Settings, id?: string | null, instanceId?: string | null) {
    super(id, name, settings, instanceId);
  }

  getSmoothThreshold(): number {
    return this.smoothThreshold;
  }

  /** Kinds without normals of their own ignore it. */
  abstract setSmoothThreshold(value: number): void;

  /** The joints of the copy refer to the same objects. */
  override copy(other: MeshObject): void {
    super.copy(other);
    this.smoothThreshold = other.smoothThreshold;
    this.currentViewType = other.currentViewType;
    this.skinJoints = other.skinJoints.map((joint) => joint.clone());
    this.morphWeights = [...other.morphWeights];
  }

  // Morph weights are state fields

  override setStateField(key: string, value: StateValue): void {
    if (!isMorphWeightField(key)) {
      super.setStateField(key, value);
      return;
    }
    const index = morphWeightIndex(key);
    while (this.morphWeights.length < index) this.morphWeights.push(0);
    this.morphWeights[index] = value as number;
  }

  override getStateField(key: string, getValue?: boolean): StateValue {
    if (!isMorphWeightField(key)) return super.getStateField(key, getValue);
    return this.morphWeights[morphWeightIndex(key)] ?? 0;
  }

  override getCurrentStatePairs(isAnimationMode: boolean): StatePair[] {
    const weights = this.morphWeights.map((weight, i): StatePair => [morphWeightField(i), weight]);
    return [...super.getCurrentStatePairs(isAnimationMode), ...weights];
  }

  // Skin

  /**
   * In the order in which the geometry counts its joints. A skin is drawn by its joints alone, so its rest pose has to
   * go where the object goes: it catches up when it is read, and no change of the transform can be missed.
   */
  get skinJoints(): readonly SkinJoint[] {
    const { skinnedAt } = this;
    const local = skinnedAt && readLocalMatrix(this);
    if (local && !local.equals(skinnedAt)) {
      this.moveRestPose(skinnedAt.clone().invert().multiply(local));
      skinnedAt.copy(local);
    }
    return this.ownSkinJoints;
  }

  /** Their rest pose belongs to where the object is now. */
  set skinJoints(joints: readonly SkinJoint[]) {
    const isChanged = joints !== this.ownSkinJoints && joints.length + this.ownSkinJoints.length > 0;
    this.ownSkinJoints = joints;
    this.skinnedAt = joints.length > 0 ? this.getLocalMatrix() : null;
    if (isChanged) this.emitChange(PluginChangeType.DEFAULT);
  }

  override changeWithoutSkin(change: () => void): void {
    const release = this.holdSkin();
    try {
      change();
    } finally {
      release();
    }
  }

  /** Keeps the skin in place, whatever moves the object, until the result is called. */
  holdSkin(): () => void {
    const isFixed = this.skinJoints.length === 0 || this.skinnedAt === null;
    this.skinnedAt = null;
    return () => {
      if (!isFixed) this.skinJoints = this.ownSkinJoints;
    };
  }

  /** Whether a duplicate of the object gets duplicates of its joints. */
  copyJointsOnDuplicate(): boolean {
    return true;
  }

  /** Whether the geometry is drawn where the joints are. */
  isUsingJoints(): boolean {
    return false;
  }

  /** From the rest pose to the world, or to where `sceneMatrix` puts that, for each joint; null without a skin. */
  getJointMatrices(sceneMatrix?: Matrix4 | null): Matrix4[] | null {
    if (this.skinJoints.length === 0) return null;
    const matrices: Matrix4[] = [];
    for (const { joint, inverseBindMatrix } of this.skinJoints) {
      if (joint === null) {
        console.error("joint doesn't have reference to object or matrix");
        return null;
      }
      const matrix = joint.getMatrix().multiply(inverseBindMatrix);
      matrices.push(sceneMatrix ? matrix.premultiply(sceneMatrix) : matrix);
    }
    return matrices;
  }

  override applyMatrixOnSubObjects(matrix: Matrix4): void {
    super.applyMatrixOnSubObjects(matrix);
    if (this.skinJoints.length > 0) this.moveRestPose(matrix.clone().invert());
  }

  private moveRestPose(matrix: Matrix4): void {
    for (const { inverseBindMatrix } of this.ownSkinJoints) inverseBindMatrix.multiply(matrix);
  }

  // View type

  getCurrentViewType(): ViewType {
    return this.currentViewType;
  }

  setViewType(viewType: ViewType): void {
    if (viewType === this.currentViewType) return;
    this.currentViewType = viewType;
    this.emitChange(PluginChangeType.RENDERING_TYPE);
  }

  /** The material of faces, which are drawn with the given one or that of the object; null for no faces. */
  getRenderingMaterial(xray = false, material?: MaterialInterface | null): MaterialInterface | null {
    if (this.currentViewType === BOXED || this.currentViewType === WIRED) return null;
    const shown =
      this.currentViewType === SHADED ? this.shadedMaterial : (material ?? this.getActiveMaterial());
    return xray && shown ? getXrayMaterial(shown) : shown;
  }

  getEdgeMaterial(xray = false): MaterialInterface | null {
    if (this.currentViewType !== WIRED && this.currentViewType !== SHADED) return null;
    return xray ? getXrayMaterial(getLineMaterial()) : getLineMaterial();
  }

  getBBoxEdgeMaterial(): MaterialInterface | null {
    return this.currentViewType === BOXED ? getLineMaterial() : null;
  }

  isBakePreviewEnabled(): boolean {
    return this.currentViewType === BAKE_PREVIEW;
  }

  /** Made when first shown, with the texture that there was when the object was made. */
  get shadedMaterial(): MaterialMatcap {
    this.ownShadedMaterial ??= new MaterialMatcap(this.shadingTexture);
    return this.ownShadedMaterial;
  }
}
