/*
 * Holds the values of a physically based material and turns the changes of the parts it owns into
 * change types of the material. Plain values are declared as fields, while colours and percentages
 * are backed by formulas, and textures sit in slots kept in one array. The constructor connects
 * the material to the signals of its parts, and callbacks translate what arrives. When a slot gets
 * another texture, the material also renews its connections to the textures themselves, so that
 * changes of their content are passed on. Baking of mappings, state fields and derived values are
 * delegated to helper modules that receive the material.
 */
import { Vector3 } from "../core/math";
import { copied, copyFields, withFields } from "../core/settings/fields";
import type { Expression } from "../expressions/expression";
import { EXPRESSION_ENTITY_TYPE } from "../expressions/expressionEntity";
import type { ExpressionValue } from "../expressions/expressionValue";
import type { ExpressionInterpreter } from "../expressions/language/interpreter";
import type { UV_TYPE } from "../geometry/geometry";
import { GradientTexture } from "../textures/gradients/gradientTexture";
import { type QeltTexture, type TextureChange, TextureChangeType } from "../textures/qeltTexture";
import { ExpressionColor } from "../textures/settings/expressionColor";
import {
  TextureConfig,
  type TextureConfigChange,
  TextureConfigChangeType,
  WrapMode,
} from "../textures/settings/textureConfig";
import { TextureMapSettings } from "../textures/settings/textureMapSettings";
import { AlphaMode, MaterialChangeType, MaterialType } from "./materialEnums";
import { type DisposedTexture, isDisposed, MaterialInterface } from "./materialInterface";
import * as mapping from "./materialPbrMapping";
import * as states from "./materialPbrStates";
import { AmbientOcclussionMapBakerSettings, LightMapBakerSettings } from "./textureBakeSettings";
import { CONFIG_NAMES, CONFIG_TO_UVTYPE_MAP, type ConfigName, listSlots } from "./textureSlots";

/** The order of `configMap`, and so of the expressions. */
const MAP_ORDER = listSlots(
  "colorConfig",
  "opacityConfig",
  "normalConfig",
  "ambientOcclusionConfig",
  "roughnessConfig",
);

/** What a change of a slot is for the material. */
const CONFIG_CHANGES: Readonly<Record<TextureConfigChangeType, MaterialChangeType>> = {
  [TextureConfigChangeType.TEXTURE]: MaterialChangeType.TEXTURE,
  [TextureConfigChangeType.WRAPPING]: MaterialChangeType.CONFIG_SETTINGS,
  [TextureConfigChangeType.MAPPING]: MaterialChangeType.CONFIG_SETTINGS,
  [TextureConfigChangeType.FILTERS]: MaterialChangeType.FILTERS,
  [TextureConfigChangeType.COLOR]: MaterialChangeType.CONFIG_SETTINGS,
};

/**
 * One empty list can serve all materials because trackTextures replaces the list and never
 * modifies it.
 */
const NO_TEXTURES: readonly QeltTexture[] = [];

/**
 * Tells the type checker about one property per slot name. It creates nothing at run time, so a
 * name missing from MAP_ORDER would compile and read as undefined.
 */
export interface MaterialPBR extends Record<ConfigName, TextureConfig> {}

/**
 * The physically based material. Colours are display values, and nothing is limited to a range.
 *
 * The slots, the global mapping and the bake settings belong to the material: setting one copies the given one into it.
 */
// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: the slots get their accessors below
export class MaterialPBR extends withFields(MaterialInterface, {
  reflectivityValue: 0.04,
  ambientOcclusionMultiplier: 0,
  alphaMode: AlphaMode.BLEND as AlphaMode,
  /** Where `AlphaMode.MASK` cuts. */
  alphaCutoff: 0.5,
  lightmapStrength: 1,
  lightmapEnabled: true,
  refract: 0,
  IOR: 1.333,
  thicknessValue: 10,
  refractAbsorptionDepth: 10,
  subsurface: 0,
  subsurfaceRadius: 10,
  clearcoat: 0,
  clearcoatReflectivity: 0.04,
  clearcoatRoughness: 0.2,
  iridescenceIntensity: 0,
  heightScale: 1,
  heightBias: 0,
  shadowCatcher: false,
  refractAbsorptionColor: copied(new Vector3(1, 1, 1)),
  clearcoatTint: copied(new Vector3(1, 1, 1)),
  opacityFromRGB: false,
}) {
  static readonly entityType = EXPRESSION_ENTITY_TYPE.MATERIAL;

  readonly type = MaterialType.PBR;
  keywords: string[] = [];

  /**
   * The argument is a percentage and the value a fraction: 20 for the roughness reads as 0.2.
   */
  readonly metalnessValueExp = MaterialInterface.createPercentage(0);
  readonly roughnessValueExp = MaterialInterface.createPercentage(20);
  readonly emissionMultiplierExp = MaterialInterface.createPercentage(0);
  readonly normalScaleExp = MaterialInterface.createPercentage(0);

  /**
   * The vector is the colour until the first change; parsing the text would give 239 / 255, about
   * 0.93725, instead.
   */
  private readonly pBaseColor = new ExpressionColor("#efefef", new Vector3(0.9372, 0.9372, 0.9372));
  private readonly pEmissionColor = new ExpressionColor("#ffffff", new Vector3(1, 1, 1));
  private readonly pSubsurfaceColor = new ExpressionColor("#ffffff", new Vector3(1, 1, 1));

  /**
   * The slot at index i is the one named MAP_ORDER[i]. The accessors, configMap and
   * getConfigsByUVType rely on this.
   */
  private readonly configs = MAP_ORDER.map(() => new TextureConfig());
  /** Created lazily: few materials have one. */
  private pGlobalMapping: TextureMapSettings | undefined;
  private readonly pAmbientOcclussionMapBakerSettings = new AmbientOcclussionMapBakerSettings();
  private readonly pLightMapBakerSettings = new LightMapBakerSettings();
  /** The textures in the slots, whose changes are followed. */
  private trackedTexturesHelper = NO_TEXTURES;

  /**
   * Defines the accessors once on the prototype, where all materials share them; inside them,
   * "this" is the material being used.
   */
  static {
    const { prototype } = MaterialPBR;
    for (const [index, name] of MAP_ORDER.entries()) {
      Object.defineProperty(prototype, name, {
        get(this: MaterialPBR) {
          return this.configs[index];
        },
        set(this: MaterialPBR, config: TextureConfig) {
          const slot = this.configs[index];
          const { revision } = this;
          // Has to be compared before the copy, since afterwards the two would be equal. The
          // revision is read beforehand too, to tell whether the copy has already raised it
          // through a change.
          const differs = !slot.equals(config);
          slot.copy(config);
          // A new tint or wrap mode isn't emitted, but caches have to notice it.
          if (differs && this.revision === revision) this.revision++;
        },
      });
    }
  }

  constructor(databaseId?: string | null, instanceId?: string | null) {
    super(databaseId, "", null, false, instanceId);
    // Set before the slots are connected, so that this default doesn't count as a change. The
    // slots exist only from here on, because field initialisers run after super().
    this.iridescenceConfig.wrapping = WrapMode.CLAMP;
    for (const config of this.configs) config.sigChange.connect(this.textureConfigChangedCb, this);
    this.pLightMapBakerSettings.sigChange.connect(this.emitSettingsChange, this);
    this.pAmbientOcclussionMapBakerSettings.sigChange.connect(this.emitSettingsChange, this);
    for (const { expression } of [this.pBaseColor, this.pEmissionColor, this.pSubsurfaceColor]) {
      expression.sigChange.connect(this.emitColorChange, this);
    }
    for (const expression of [
      this.roughnessValueExp,
      this.metalnessValueExp,
      this.emissionMultiplierExp,
      this.normalScaleExp,
    ]) {
      expression.sigChange.connect(this.emitSettingsChange, this);
    }
  }

  override dispose(): void {
    super.dispose();
    for (const config of this.configs) config.sigChange.disconnect(this.textureConfigChangedCb, this);
    // Goes through the private field, since the getter would create a mapping just to disconnect
    // it.
    this.pGlobalMapping?.sigChange.disconnect(this.emitSettingsChange, this);
    this.pLightMapBakerSettings.sigChange.disconnect(this.emitSettingsChange, this);
    this.pAmbientOcclussionMapBakerSettings.sigChange.disconnect(this.emitSettingsChange, this);
    // Textures can be shared with other materials and outlive this one, and their signals would go
    // on calling it.
    this.trackTextures(NO_TEXTURES);
  }

  /** Makes it the material of a plane that shows nothing but the shadows on it. */
  setAsDefaultShadowCatcher(): void {
    states.setAsDefaultShadowCatcher(this);
  }

  /**
   * The order is fixed: eight formulas of the material, those of the slots in MAP_ORDER, then
   * those of the global mapping. The last are present only once that mapping exists, and listing
   * them doesn't create it.
   */
  override getExpressions(): Expression[] {
    return [
      this.pBaseColor.expression,
      this.pEmissionColor.expression,
      this.pSubsurfaceColor.expression,
      this.roughnessValueExp,
      this.metalnessValueExp,
      this.emissionMultiplierExp,
      this.opacityExp,
      this.normalScaleExp,
      ...this.configs.flatMap((config) => config.getExpressions()),
      ...(this.pGlobalMapping?.getExpressions() ?? []),
    ];
  }

  override setInterpreter(interpreter: ExpressionInterpreter): void {
    super.setInterpreter(interpreter);
    for (const config of this.configs) config.setInterpreter(interpreter);
  }

  clone(): MaterialPBR {
    const clone = new MaterialPBR();
    clone.copy(this);
    return clone;
  }

  /** Materials share their textures, except for gradients. */
  copyTextureConfig(target: TextureConfig, source: TextureConfig): void {
    // The gradient is replaced in a temporary clone, so the source keeps its own, and the target
    // receives its final texture in a single step instead of first the shared one and then the
    // copy.
    const config = source.clone();
    if (config.texture instanceof GradientTexture) config.texture = config.texture.clone();
    target.copy(config);
  }

  copyProperSettings(other: MaterialPBR): void {
    for (const name of CONFIG_NAMES) this.copyTextureConfig(this[name], other[name]);
    // Skipped if neither material has a global mapping, which keeps both without one. If only this
    // one has it, the getter creates a default mapping in the other, and copying that resets this
    // one.
    if (this.pGlobalMapping || other.pGlobalMapping) this.globalMapping = other.globalMapping;
    this.pBaseColor.copy(other.pBaseColor);
    this.pEmissionColor.copy(other.pEmissionColor);
    this.pSubsurfaceColor.copy(other.pSubsurfaceColor);
    copyFields<MaterialPBR>(this, other);
    // getKeywords returns a new array, so later edits of one material's keywords don't show up in
    // the other.
    this.keywords = other.getKeywords();
    this.metalnessValueExp.copy(other.metalnessValueExp);
    this.roughnessValueExp.copy(other.roughnessValueExp);
    this.emissionMultiplierExp.copy(other.emissionMultiplierExp);
    this.normalScaleExp.copy(other.normalScaleExp);
    // These two setters copy values, so the owned objects and their connections stay.
    this.ambientOcclussionMapBakerSettings = other.ambientOcclussionMapBakerSettings;
    this.lightMapBakerSettings = other.lightMapBakerSettings;
  }

  override get derivationKeys(): readonly string[] {
    return states.DERIVATION_KEYS;
  }

  override deriveValueForExpression(key: string): ExpressionValue {
    return states.deriveValueForExpression(this, key);
  }

  /** The state fields and their values; animations have none of them. */
  getCurrentStatePairs(forAnimation: boolean): states.MaterialStatePair[] {
    return states.getCurrentStatePairs(this, forAnimation);
  }

  /** Takes a texture or null. */
  override setStateField(key: string, value: unknown): void {
    // An undefined value counts as null. Anything else is taken for a texture without a check.
    states.setStateField(this, key, (value ?? null) as QeltTexture | null);
  }

  /** The id of a texture or null. */
  override getStateField(key: string): string | null {
    return states.getStateField(this, key);
  }

  // Colours

  get baseColor(): Vector3 {
    return this.pBaseColor.value;
  }

  /**
   * The colour is rounded to bytes and replaces the text: 0.3 becomes 77 / 255. The COLOR change
   * comes from the formula's signal, not from here.
   */
  set baseColor(color: Readonly<Vector3>) {
    this.pBaseColor.value = color;
  }

  get baseColorInput(): string {
    return this.pBaseColor.expression.input;
  }

  /**
   * A text that isn't a colour, such as "#80000", is kept as the input while the last valid colour
   * stays in use.
   */
  set baseColorInput(input: string) {
    this.pBaseColor.expression.input = input;
  }

  get emissionColor(): Vector3 {
    return this.pEmissionColor.value;
  }

  set emissionColor(color: Readonly<Vector3>) {
    this.pEmissionColor.value = color;
  }

  get emissionColorInput(): string {
    return this.pEmissionColor.expression.input;
  }

  set emissionColorInput(input: string) {
    this.pEmissionColor.expression.input = input;
  }

  get subsurfaceColor(): Vector3 {
    return this.pSubsurfaceColor.value;
  }

  set subsurfaceColor(color: Readonly<Vector3>) {
    this.pSubsurfaceColor.value = color;
  }

  get subsurfaceColorInput(): string {
    return this.pSubsurfaceColor.expression.input;
  }

  set subsurfaceColorInput(input: string) {
    this.pSubsurfaceColor.expression.input = input;
  }

  // Fractions, shown and typed as percentages

  get metalnessValue(): number {
    return this.metalnessValueExp.value;
  }

  /**
   * Reads the fraction, so the text "30" gives 0.3.
   */
  get roughnessValue(): number {
    return this.roughnessValueExp.value;
  }

  get normalScale(): number {
    return this.normalScaleExp.value;
  }

  get emissionMultiplier(): number {
    return this.emissionMultiplierExp.value;
  }

  /** A change emits twice: once through the expression, and once more. */
  set emissionMultiplier(value: number) {
    // Without this check an equal value would still emit, because the call at the end is
    // unconditional.
    if (value === this.emissionMultiplier) return;
    this.emissionMultiplierExp.cachedValue = value;
    this.emitSettingsChange();
  }

  // Opacity

  /** Whether the opacity comes from the colours of its texture: when chosen, or when it lacks an alpha channel. */
  useOpacityFromRGB(): boolean {
    // The flag decides first; without a texture in the slot the answer is false.
    return this.opacityFromRGB || (this.opacityConfig.texture?.hasWhiteAlpha() ?? false);
  }

  // Owned settings

  /** Applies to all slots, on top of their own mappings. */
  get globalMapping(): TextureMapSettings {
    if (this.pGlobalMapping === undefined) {
      // A mapping that is created late has missed earlier calls of setInterpreter, so it takes the
      // interpreter that the opacity formula holds.
      this.pGlobalMapping = new TextureMapSettings().setInterpreter(this.opacityExp.interpreter);
      // Connected last, so that setting up the mapping isn't reported as a change.
      this.pGlobalMapping.sigChange.connect(this.emitSettingsChange, this);
    }
    return this.pGlobalMapping;
  }

  set globalMapping(settings: TextureMapSettings) {
    // Reads the getter, which creates the mapping if necessary, and keeps that object together
    // with its connection.
    this.globalMapping.copy(settings);
  }

  get ambientOcclussionMapBakerSettings(): AmbientOcclussionMapBakerSettings {
    return this.pAmbientOcclussionMapBakerSettings;
  }

  set ambientOcclussionMapBakerSettings(settings: AmbientOcclussionMapBakerSettings) {
    this.pAmbientOcclussionMapBakerSettings.copy(settings);
  }

  get lightMapBakerSettings(): LightMapBakerSettings {
    return this.pLightMapBakerSettings;
  }

  set lightMapBakerSettings(settings: LightMapBakerSettings) {
    this.pLightMapBakerSettings.copy(settings);
  }

  // Texture slots

  /** The slots and their names. */
  get configMap(): Map<TextureConfig, ConfigName> {
    // Built anew on each call and keyed by the slot objects themselves, so an equal slot of
    // another material isn't found.
    return new Map(this.configs.map((config, i) => [config, MAP_ORDER[i]]));
  }

  getConfigsByUVType(uvType: UV_TYPE): TextureConfig[] {
    // The filter keeps the order of MAP_ORDER, and an unused UV type gives an empty list.
    return this.configs.filter((_, i) => CONFIG_TO_UVTYPE_MAP[MAP_ORDER[i]] === uvType);
  }

  applyGlobalMappingToConfigs(uvType: UV_TYPE): void {
    mapping.applyGlobalMappingToConfigs(this, uvType);
  }

  bakeTiling(tiling: TextureMapSettings, uvType: UV_TYPE): void {
    mapping.bakeTiling(this, tiling, uvType);
  }

  override getKeywords(): string[] {
    return [...this.keywords];
  }

  override forEachConfig(visit: (config: TextureConfig) => void): void {
    // Visits by CONFIG_NAMES and not by array index, so this order differs from that of configMap.
    for (const name of CONFIG_NAMES) visit(this[name]);
  }

  override getTextures(): QeltTexture[] {
    // The set lists a texture once even if several slots show it. Tracking builds on this: one
    // change of its content gives one APPEARANCE.
    const textures = new Set<QeltTexture>();
    this.forEachConfig(({ texture }) => {
      if (texture !== null) textures.add(texture);
    });
    return [...textures];
  }

  override shows(disposed: DisposedTexture): boolean {
    // Answers from the tracked list without visiting the slots. After dispose that list is empty,
    // so the answer is false.
    return this.trackedTexturesHelper.some((texture) => isDisposed(texture, disposed));
  }

  private textureConfigChangedCb({ type }: TextureConfigChange): void {
    this.emitChange(CONFIG_CHANGES[type]);
    // The whole list is collected again, as a texture taken out of one slot may still be shown by
    // another and must then stay connected. The slot has to hold its new texture by the time it
    // signals.
    if (type === TextureConfigChangeType.TEXTURE) this.trackTextures(this.getTextures());
  }

  private materialTextureChangedCb({ type }: TextureChange): void {
    // APPEARANCE means new content in the same texture; TEXTURE is left to slots that get another
    // one.
    if (type !== TextureChangeType.OTHER) this.emitChange(MaterialChangeType.APPEARANCE);
  }

  /** Follows the changes of these textures and no others. */
  private trackTextures(textures: readonly QeltTexture[]): void {
    const tracked = this.trackedTexturesHelper;
    this.trackedTexturesHelper = textures;
    // Only the difference is touched: going from textures A and B to B and C disconnects A,
    // connects C and leaves B alone.
    for (const texture of tracked) {
      if (!textures.includes(texture)) texture.sigChange.disconnect(this.materialTextureChangedCb, this);
    }
    for (const texture of textures) {
      if (!tracked.includes(texture)) texture.sigChange.connect(this.materialTextureChangedCb, this);
    }
  }

  /**
   * Receives the name of a declared field that has changed. These two count as colours; the
   * others, clearcoatTint among them, count as settings.
   */
  override onFieldChange(name: string): void {
    if (name === "refractAbsorptionColor" || name === "opacityFromRGB") this.emitColorChange();
    else this.emitSettingsChange();
  }

  private emitColorChange(): void {
    this.emitChange(MaterialChangeType.COLOR);
  }
}
