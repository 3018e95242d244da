import { alwaysNew, part, withFields } from "../../core/settings/fields";
import { Settings } from "../../core/settings/settings";
import { SettingsGroup, SwitchedOptions } from "./optionGroups";

/** Whether the viewer may lower the resolution under load. */
export const RendererPixelScale = { DYNAMIC: 0, NATIVE: 1 } as const;
export type RendererPixelScale = (typeof RendererPixelScale)[keyof typeof RendererPixelScale];

/** Soft shadows. */
export class PCSSSettings extends withFields(SwitchedOptions, {
  earlyBlockerExit: false,
  searchRadius: 200,
  samples: 17,
  rings: 11,
  blockerPow: 5,
  filterPow: 0.8,
  blurRadius: 2,
}) {}

/** Screen-space reflections. The `...OnStatic` counts apply while still frames accumulate. */
export class SSRSettings extends withFields(SwitchedOptions, {
  rays: 1,
  raysOnStatic: 4,
  steps: 8,
  stepsOnStatic: 8,
  roughnessMax: 0.8,
  fadeBorder: 0.1,
  thicknessFactor: 2,
  maxRaySpread: 1,
  blurRadius: 1,
  lowRoughnessDielectric: 0.3,
  highRoughnessDielectric: 0.4,
  lowRoughnessMetallic: 0.7,
  highRoughnessMetallic: 0.8,
}) {}

/** Ambient occlusion. */
export class SSAOSettings extends withFields(SwitchedOptions, {
  samples: 11,
  rays: 1,
  intensity: 0.4,
  radius: 50,
  bias: 0.1,
  resultPow: 0.5,
}) {}

/** Surfaces beyond `nearPlane` fade out, by `density` per unit of depth. */
export class FadingSettings extends withFields(SwitchedOptions, { nearPlane: 1000, density: 0.00225 }) {}

/** Depth of field. The camera switches it on; the switches here have no effect. */
export class DOFSettings extends withFields(SwitchedOptions, { samples: 8, samplesOnStatic: 16 }) {}

/** Subsurface scattering. Materials switch it on; the switches here have no effect. */
export class SSSSettings extends withFields(SwitchedOptions, { samples: 20, samplesOnStatic: 20 }) {}

const DEFAULT_MSAA_SAMPLES: number = 4;

export class MSAASettings extends withFields(SwitchedOptions, { samples: DEFAULT_MSAA_SAMPLES }) {
  readonly cDefaultSamplesValue = DEFAULT_MSAA_SAMPLES;
}

export class RenderSettings extends withFields(Settings<void>, {
  FXAA: alwaysNew(true),
  pixelScale: alwaysNew<RendererPixelScale>(RendererPixelScale.DYNAMIC),
  editModePixelScale: alwaysNew<RendererPixelScale>(RendererPixelScale.NATIVE),
  maxShadowDistance: alwaysNew(10000),
  shadowMapSize: alwaysNew(1024),
  orderIndependentTransparencyForOpacity: alwaysNew(false),
  fresnelIntensity: alwaysNew(1),
}) {}

/** The screen-space effects and general options of the WebGL 2 renderer. */
export class TwoRendererSettings extends withFields(SettingsGroup, {
  pcssSettings: part(() => new PCSSSettings()),
  ssrSettings: part(() => new SSRSettings()),
  ssaoSettings: part(() => new SSAOSettings()),
  fadingSettings: part(() => new FadingSettings()),
  dofSettings: part(() => new DOFSettings()),
  sssSettings: part(() => new SSSSettings()),
  renderSettings: part(() => new RenderSettings()),
  msaaSettings: part(() => new MSAASettings()),
}) {}
