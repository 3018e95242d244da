import { Matrix3, Vector3 } from "../../core/math";
import { toDeg, toRad } from "../../core/math/mathHelpers";
import { copyFields, equalFields, withFields } from "../../core/settings/fields";
import { Settings } from "../../core/settings/settings";
import { getUuidV4String } from "../../core/uuid";
import type { Expression } from "../../expressions/expression";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import { TypedExpression } from "../../expressions/typedExpression";
import type { HDRImage } from "./hdrImage";
import { DirectionalShadow } from "./shadow";

export interface HDRBGOptionsChange {
  readonly s: HDRBGOptions;
  /** Whether it is drawn. */
  readonly appearance: boolean;
  /** Whether something that projects store has changed. */
  readonly settings: boolean;
  /** Nothing but the link of the thumbnail has changed. */
  readonly thumbnailOnly?: true;
  /** The options were copied. Their inputs are to be interpreted by the owner. */
  readonly copy?: true;
}

const MAX_INTENSITY = 100;

interface Rotation {
  readonly base: number;
  readonly user: number;
  readonly matrix: Matrix3;
}

/** The environment that lights a scene and can be shown behind it. Environments share their images. */
export class HDRBGOptions extends withFields(Settings<HDRBGOptionsChange>, {
  /** Belongs to the image, as does `baseRotation`; users change `intensity` and `rotation`. */
  baseIntensity: 1,
  /** In radians. */
  baseRotation: 0,
  blurLevel: 0,
  /** How dark shadows are in reflections. */
  reflectionShadow: 0.5,
  shadowSoftnessDegrees: 10,
  /** How dark the shadow is that the brightest direction casts. */
  shadowIntensitySingle: 0.5,
  /** Whether the lower half of the background lies on the ground. */
  projected: false,
  groundSize: 500,
  blurBackground: false,
  name: "",
  /** The URL of the thumbnail. */
  thumbnailLink: "",
}) {
  databaseId = getUuidV4String();
  thumbnail: string | null = "";

  readonly shadow = new DirectionalShadow(true, new Vector3(1000, 1000, 1000));
  private pLibraryItem = false;
  private pHdrImage: HDRImage | null = null;
  private lastRotation: Rotation | null = null;

  private readonly intensityExp = new TypedExpression<number>({
    type: "number",
    input: "10",
    fallbackValue: 10,
    outConvertCb: (percentage) => Math.min(Math.max(percentage / 100, 0), MAX_INTENSITY),
    cacheConvertCb: (intensity) => intensity * 100,
  });
  private readonly rotationExp = new TypedExpression<number>({
    type: "number",
    input: "0",
    fallbackValue: 0,
    outConvertCb: toRad,
    cacheConvertCb: toDeg,
  });

  constructor() {
    super();
    this.intensityExp.sigChange.connect(this.emitFullChange, this);
    this.rotationExp.sigChange.connect(this.emitFullChange, this);
    this.shadow.sigChange.connect(this.emitFullChange, this);
  }

  /** Whether the environment is an item of the platform's library. Setting it always emits. */
  get libraryItem(): boolean {
    return this.pLibraryItem;
  }

  set libraryItem(value: boolean) {
    this.pLibraryItem = value;
    this.emitChange(false, true);
  }

  /** A fraction; typed as a percentage, and then at most 100. */
  get intensity(): number {
    return this.intensityExp.value;
  }

  set intensity(intensity: number) {
    if (intensity !== this.intensity) this.intensityExp.cachedValue = intensity;
  }

  get intensityInput(): string {
    return this.intensityExp.input;
  }

  set intensityInput(input: string) {
    this.intensityExp.input = input;
  }

  /** In radians; typed in degrees. */
  get rotation(): number {
    return this.rotationExp.value;
  }

  set rotation(rotation: number) {
    if (rotation !== this.rotation) this.rotationExp.cachedValue = rotation;
  }

  get rotationInput(): string {
    return this.rotationExp.input;
  }

  set rotationInput(input: string) {
    this.rotationExp.input = input;
  }

  get hdrImage(): HDRImage | null {
    return this.pHdrImage;
  }

  /** A new image becomes visible when it has loaded, which emits a change. */
  set hdrImage(image: HDRImage | null) {
    if (image === this.pHdrImage) return;
    this.replaceHDRImage(image);
    this.emitChange(image === null, true);
    image?.load().then(
      () => this.emitChange(true, false),
      () => {}, // callers that await the image get the error
    );
  }

  /** Emits nothing here, but the former image emits a change to its listeners. */
  replaceHDRImage(image: HDRImage | null): void {
    const former = this.pHdrImage;
    if (image === former) return;
    former?.sigChange.disconnect(this.emitFullChange, this);
    former?.sigChange.emit();
    this.pHdrImage = image;
    image?.sigChange.disconnect(this.emitFullChange, this); // a listener may have set it already
    image?.sigChange.connect(this.emitFullChange, this);
  }

  getTotalIntensity(): number {
    return this.baseIntensity * this.intensity;
  }

  /** Turns about the vertical axis. The matrix is not to be changed. */
  getRotationMatrix(): Matrix3 {
    const { baseRotation: base, rotation: user, lastRotation } = this;
    if (lastRotation?.base === base && lastRotation.user === user) return lastRotation.matrix;
    const [cos, sin] = [Math.cos(base + user), Math.sin(base + user)];
    const matrix = new Matrix3(cos, -sin, 0, sin, cos, 0, 0, 0, 1);
    this.lastRotation = { base, user, matrix };
    return matrix;
  }

  getImageHDRMeta(): { imageUrl: string; name: string } {
    return { imageUrl: this.thumbnailLink, name: this.name };
  }

  getExpressions(): Expression[] {
    return [this.intensityExp, this.rotationExp];
  }

  setContext(context: ExpressionContext): this {
    for (const expression of this.getExpressions()) expression.context = context;
    return this;
  }

  getDatabaseId(): string {
    return this.databaseId;
  }

  override onFieldChange(name: string): void {
    if (name === "thumbnailLink") this.emitChange(false, true, { thumbnailOnly: true });
    else this.emitChange(name !== "name", true);
  }

  /** Leaves the id and the library mark alone. */
  override copy(other: HDRBGOptions): void {
    if (this.equals(other)) return;
    this.replaceHDRImage(other.pHdrImage);
    copyFields<HDRBGOptions>(this, other);
    this.intensityExp.copy(other.intensityExp);
    this.rotationExp.copy(other.rotationExp);
    this.shadow.copy(other.shadow);
    this.lastRotation = other.lastRotation;
    this.thumbnail = other.thumbnail;
    this.emitChange(true, true, { copy: true });
  }

  /** Ignores the ids, the stored thumbnail and the library mark. */
  override equals(other: HDRBGOptions): boolean {
    return (
      this.pHdrImage === other.pHdrImage &&
      equalFields<HDRBGOptions>(this, other) &&
      this.intensityExp.equals(other.intensityExp) &&
      this.rotationExp.equals(other.rotationExp) &&
      this.shadow.equals(other.shadow)
    );
  }

  dispose(): this {
    this.intensityExp.dispose();
    this.sigChange.disconnectAll();
    return this;
  }

  private emitFullChange(): void {
    this.emitChange(true, true);
  }

  private emitChange(
    appearance: boolean,
    settings: boolean,
    extra?: Pick<HDRBGOptionsChange, "thumbnailOnly" | "copy">,
  ): void {
    this.sigChange.emit({ s: this, appearance, settings, ...extra });
  }
}
