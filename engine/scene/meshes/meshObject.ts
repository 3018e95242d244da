import { constants } from "../../core/constants";
import type { Matrix4, Quaternion } from "../../core/math";
import { isMorphWeightField, morphWeightField, morphWeightIndex } from "../../core/model/stateFields";
import { MATCAP_VIOLET_TEXTURE } from "../../materials/builtInTextures";
import type { MaterialInterface } from "../../materials/materialInterface";
import { MaterialMatcap } from "../../materials/materialMatcap";
import { Plugin } from "../plugin/plugin";
import { PluginChangeType } from "../plugin/pluginEnums";
import type { PluginSettings } from "../plugin/pluginSettings";
import type { StatePair } from "../plugin/pluginStates";
import type { AnglesInput, VectorInput } from "../plugin/pluginTransform";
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
  /** In the order in which the geometry counts its joints. */
  skinJoints: SkinJoint[] = [];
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

  /** Moves the rest pose along with the object, whose former local matrix is given. */
  adjustJointMatrices(oldLocal: Matrix4): void {
    const newLocal = this.getLocalMatrix();
    if (newLocal.equals(oldLocal)) return;
    this.moveRestPose(oldLocal.clone().invert().multiply(newLocal));
  }

  override applyMatrixOnSubObjects(matrix: Matrix4): void {
    super.applyMatrixOnSubObjects(matrix);
    if (this.skinJoints.length > 0) this.moveRestPose(matrix.clone().invert());
  }

  private moveRestPose(matrix: Matrix4): void {
    for (const { inverseBindMatrix } of this.skinJoints) inverseBindMatrix.multiply(matrix);
  }

  // A skin is drawn by its joints alone, so its rest pose has to follow the object. Changes are never marked "freeze".

  override changePosition(position: VectorInput, _freeze?: boolean, allowSkinAdjustment?: boolean): boolean {
    return this.changeWithSkin(() => super.changePosition(position), allowSkinAdjustment);
  }

  override changeScale(scale: VectorInput, _freeze?: boolean, allowSkinAdjustment?: boolean): boolean {
    return this.changeWithSkin(() => super.changeScale(scale), allowSkinAdjustment);
  }

  override changeQuaternion(
    quaternion: Readonly<Quaternion>,
    _freeze?: boolean,
    allowSkinAdjustment?: boolean,
  ): boolean {
    return this.changeWithSkin(() => super.changeQuaternion(quaternion), allowSkinAdjustment);
  }

  override changeEuler(euler: AnglesInput, _freeze?: boolean, allowSkinAdjustment?: boolean): boolean {
    return this.changeWithSkin(() => super.changeEuler(euler), allowSkinAdjustment);
  }

  private changeWithSkin(change: () => boolean, allowSkinAdjustment = true): boolean {
    const oldLocal = allowSkinAdjustment && this.skinJoints.length > 0 ? this.getLocalMatrix() : null;
    const isChanged = change();
    if (isChanged && oldLocal) this.adjustJointMatrices(oldLocal);
    return isChanged;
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
