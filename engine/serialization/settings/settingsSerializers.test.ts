/*
 * Tests the serializers of the renderer, post-processing and viewer settings, and when the
 * settings themselves emit changes. Round trips compare JSON text, so key order counts as well as
 * values. Records of older projects are then read to see which values are kept, defaulted or
 * converted. The last test covers the three serializers together: it changes the fields of the
 * settings, and compares what gets lost on the way with a fixed list.
 */
import { describe, expect, it, vi } from "vitest";
import { PostprocessOptions } from "../../library/settings/postprocessOptions";
import { RendererSettings } from "../../library/settings/rendererSettings";
import { ViewerSettings } from "../../library/settings/viewerSettings";
import { changeEveryField, getFieldValues } from "../testing/everyField";
import { asStored } from "../testing/testNodes";
import { PostprocessOptionsSerializer } from "./postprocessOptionsSerializer";
import { type RendererSettingsRecord, RendererSettingsSerializer } from "./rendererSettingsSerializer";
import { ViewerSettingsSerializer } from "./viewerSettingsSerializer";

/**
 * Copies from `source` only what `expected` names, going down into nested objects, so a test can
 * leave out fields that don't matter to it. An expected array would come back as a plain object
 * and not match, so expectations hold none.
 */
const pick = (source: object, expected: object): object =>
  Object.fromEntries(
    Object.entries(expected).map(([key, value]) => {
      // Also finds accessors that the class defines on its prototype, which listing the entries of
      // `source` would miss.
      const held = Reflect.get(source, key);
      return [key, value && typeof value === "object" ? pick(held, value) : held];
    }),
  );

/** As `toMatchObject`, through accessors. */
const expectValues = (source: object, expected: object) => expect(pick(source, expected)).toEqual(expected);

describe("renderer settings", () => {
  const serializer = new RendererSettingsSerializer();
  // Reads into new settings by default. A test that cares about held values passes its own.
  const read = (
    twoRendererSettings: RendererSettingsRecord["twoRendererSettings"],
    settings = new RendererSettings(),
  ) => {
    serializer.deserialize({ settings: { rendererSettings: { twoRendererSettings } } }, settings);
    return settings;
  };
  // Keys stand in the order of the field table, because the comparison is made on text. The
  // numbers within one member differ, so two swapped fields would show. They also stay inside the
  // accepted ranges: 2 is the smallest whole shadow map size that is kept.
  const STORED = {
    pcssSettings: {
      enabled: true,
      visible: false,
      earlyBlockerExit: true,
      searchRadius: 1,
      samples: 2,
      rings: 3,
      blockerPow: 4,
      filterPow: 5,
      blurRadius: 6,
    },
    ssrSettings: { enabled: true, visible: true, rays: 7, steps: 9, raysOnStatic: 10, stepsOnStatic: 11 },
    ssaoSettings: {
      enabled: true,
      visible: true,
      samples: 12,
      rays: 13,
      radius: 14,
      intensity: 15,
      resultPow: 16,
      bias: 17,
    },
    fadingSettings: { enabled: true, visible: true, nearPlane: 18, density: 19 },
    dofSettings: { samples: 21, samplesOnStatic: 22 },
    sssSettings: { samples: 23, samplesOnStatic: 24 },
    msaaSettings: { samples: 8, enabled: false, visible: false },
    renderSettings: {
      FXAA: false,
      pixelScale: 1,
      editModePixelScale: 0,
      maxShadowDistance: 25,
      shadowMapSize: 2,
      orderIndependentTransparencyForOpacity: false,
      fresnelIntensity: 26,
    },
  };

  it("reads a record and writes a clone of it back key for key", () => {
    const settings = read(STORED);
    // Enabled but not visible, so the effect doesn't count as used.
    expect(settings.twoRendererSettings.pcssSettings.isUsed()).toBe(false);
    // Writes a clone, so a field that `clone` forgets fails here too.
    expect(JSON.stringify(serializer.serialize(settings.clone()))).toBe(
      JSON.stringify({ twoRendererSettings: STORED }),
    );
  });

  // In the first four rows the held value is the opposite of the expected one, so a read that does
  // nothing would fail. "on" and an empty object are truthy, yet must not turn the switch on. Null
  // keeps what is held.
  it.each<[unknown, held: boolean, read: boolean]>([
    ["false", true, false],
    ["true", false, true],
    [0, true, false],
    [1, false, true],
    ["on", false, false],
    [{}, false, false],
    [null, true, true],
  ])("reads the stored switch %j over %j as %j", (enabled, held, expected) => {
    const settings = new RendererSettings();
    const { pcssSettings } = settings.twoRendererSettings;
    pcssSettings.enabled = held;
    read({ pcssSettings: { enabled } } as never, settings);
    expect(pcssSettings.enabled).toBe(expected);
  });

  it("fills in what older projects lack", () => {
    // Read over settings filled from STORED, so that kept values can be told from defaults.
    const older = {
      ssrSettings: { enabled: true, visible: null, rays: 2, steps: 3, raysOnStatic: 0 },
      ssaoSettings: { enabled: true, samples: 5 },
      renderSettings: { shadowMapSize: 1 },
    };
    // The missing pcss record only switches the effect off, and its 2 samples stay. A stored 0 for
    // `raysOnStatic` is below the minimum, so 10 stays. Missing ambient occlusion rays become 1
    // instead of the held 13, and missing multisampling comes back on with 4 samples instead of 8.
    // The shadow map size of 1 is turned down for 1024.
    expectValues(read(older, read(STORED)).twoRendererSettings, {
      pcssSettings: { enabled: false, samples: 2 },
      ssrSettings: { enabledVisible: true, rays: 2, raysOnStatic: 10, stepsOnStatic: 11 },
      ssaoSettings: { samples: 5, rays: 1 },
      fadingSettings: { enabled: false },
      dofSettings: { samples: 21 },
      msaaSettings: { enabled: true, enabledVisible: true, samples: 4 },
      renderSettings: { FXAA: false, shadowMapSize: 1024, orderIndependentTransparencyForOpacity: true },
    });
    // Without a record the table isn't used at all, so not even the rule that missing effects are
    // off applies.
    expect(read(null).equals(new RendererSettings())).toBe(true);
  });

  it("emits once for each member that differs, and for every assignment of a general option", () => {
    const [settings, other, listener] = [new RendererSettings(), new RendererSettings(), vi.fn()];
    settings.sigChange.connect(listener);
    // Neither copying equal settings nor setting a field of an effect directly may emit.
    settings.copy(other);
    settings.twoRendererSettings.ssaoSettings.samples = 11;
    expect(listener).not.toHaveBeenCalled();
    // Changes two fields of one member, which must count once when copied.
    Object.assign(other.twoRendererSettings.ssrSettings, { enabled: true, fadeBorder: 1 });
    other.postprocessOptions.bloom.size = 2;
    settings.copy(other);
    settings.twoRendererSettings.renderSettings.FXAA = true;
    // The copy accounts for two calls and the FXAA assignment for the third. That assignment emits
    // although it changes nothing, as the settings still equal `other` afterwards.
    expect([listener.mock.calls.length, settings.equals(other)]).toEqual([3, true]);
  });
});

describe("post-process options", () => {
  const serializer = new PostprocessOptionsSerializer();
  // Each read gets fresh options, so what a record lacks shows up as a default.
  const read = (effectsSettings: Record<string, unknown>) => {
    const options = new PostprocessOptions();
    serializer.deserialize({ settings: { effectsSettings } }, options);
    return options;
  };

  it("reads a record and writes it back key for key", () => {
    // The keys follow the field table, with the switches of three colour groups ahead of their
    // values. Version 3 is what a save writes, so only a record of that version can come back
    // unchanged.
    const stored = {
      version: 3,
      bloomEnabled: true,
      bloomVisible: false,
      size: 2,
      threshold: 3,
      intensity: 4,
      curve: 5,
      colorGradingEnabled: false,
      colorGradingVisible: true,
      colorFilterEnabled: true,
      colorFilterVisible: true,
      colorBalanceEnabled: true,
      colorBalanceVisible: false,
      colorFilterIntensity: 2,
      colorFilter: [1, 2, 3],
      shadowColor: [4, 5, 6],
      midtoneColor: [7, 8, 9],
      highlightColor: [0, 1, 0],
      shadowOffset: 6,
      midtoneOffset: 7,
      highlightOffset: 8,
      vignetteEnabled: true,
      vignetteVisible: true,
      vignetteRadius: 9,
      vignetteSoftness: 10,
      noiseEnabled: true,
      noiseVisible: false,
      noiseIntensity: 11,
      noiseType: 1,
      adjustmentsEnabled: true,
      adjustmentsVisible: true,
      saturation: 12,
      contrast: 13,
      exposure: 14,
      tonemapping: "ACES",
    };
    const options = read(stored);
    expect(JSON.stringify(serializer.serialize(options))).toBe(JSON.stringify(stored));
    // A round trip alone would pass if two keys were swapped both ways. These checks tie the
    // similar keys to their groups: "intensity" is bloom's 4, "noiseIntensity" is the noise's 11.
    expectValues(options, {
      bloom: { intensity: 4 },
      noise: { intensity: 11 },
      vignette: { radius: 9 },
      adjustments: { operator: "ACES" },
    });
    // The stored colour [1, 2, 3] times the stored intensity 2.
    expect(options.colorFilter.getIntensityScaledColor().toArray()).toEqual([2, 4, 6]);
  });

  // Has no master switch, which the rows below add where they need it, and no switch for
  // saturation, so the 3 must be ignored. The 1 for bloom checks that a number works as a switch.
  const OLD = {
    bloomEnabled: 1,
    size: 2,
    colorGradingEnabled: true,
    shadowColor: [0, 0, 1],
    saturation: 3,
    contrastEnabled: true,
    contrast: 4,
    vignetteEnabled: true,
    vignetteRadius: 5,
  };

  // With effects on, contrast 4 has its switch and is read, but saturation falls back to 1. With
  // effects off, the bloom size and the shadow colour still get through, while the exposure of 2
  // is ignored and so can't turn the adjustments on. In the last row a white point alone turns
  // them on, and the exposure stays 1.
  it.each([
    [
      "version 1",
      { version: 1, bloomEnabled: true },
      { bloom: { enabled: true, enabledVisible: true }, adjustments: { operator: "NONE" } },
    ],
    [
      "no version, effects on",
      { ...OLD, effectsEnable: true },
      {
        bloom: { enabled: true },
        colorGrading: { enabled: true },
        adjustments: { enabled: true, saturation: 1, contrast: 4 },
        vignette: { enabled: true, radius: 5 },
      },
    ],
    [
      "no version, effects off",
      { ...OLD, exposure: 2 },
      {
        bloom: { enabled: false, size: 2 },
        colorGrading: { enabled: false },
        colorBalance: { shadowColor: { z: 1 } },
        adjustments: { enabled: false, contrast: 1, exposure: 1 },
        vignette: { enabled: false, radius: 0.8 },
      },
    ],
    [
      "no version, only a white point",
      { effectsEnable: true, whitepoint: 1 },
      { adjustments: { enabled: true, exposure: 1 }, colorGrading: { enabled: false } },
    ],
  ])("reads %s", (_, stored, expected) => expectValues(read(stored), expected));
});

describe("viewer settings", () => {
  const serializer = new ViewerSettingsSerializer();
  // Shared by the AR and the XR group, which store their buttons in the same form.
  const button = { visible: false, alignment: "top_left", padding: 1, width: 2 };
  // `nodeDependencieIdx` is a position in the list of ids given to the serializer: 1 means "chair"
  // in ["scene", "chair"].
  const STORED = {
    customLoading: {
      enabled: true,
      enabledVisible: false,
      backgroundColor: "102030",
      displayPlaceholder: true,
      blur: false,
      imageSize: 3,
      autoplay: false,
      playButtonImageSize: 4,
    },
    interactionPrompt: {
      enabled: true,
      visible: false,
      imageDependencyIdx: -1,
      imageSize: 5,
      imageVerticalOffset: 6,
      animated: false,
      hideOn: "MOUSE_ENTER",
    },
    arSettings: {
      nodeDependencieIdx: 1,
      allowDynamicGeneration: "OFF",
      scaleFactor: 7,
      buttonSettings: button,
    },
    webxrSettings: {
      enabled: true,
      scaleAllowed: true,
      scaleBaseMultiplier: 8,
      scaleFactor: 9,
      buttonSettings: button,
    },
    whitelistingSettings: { domains: ["shop.example"] },
    genAiPrompts: ["a chair"],
  };

  it("reads a record around the images it holds, and writes it back key for key", () => {
    const settings = new ViewerSettings();
    const image = { file: new Blob(), name: "icon", extension: "png" };
    // Set before reading, so the checks below show that a record leaves held images in place.
    settings.interactionPromptSettings.image = settings.arSettings.buttonSettings.image = image;
    settings.webxrSettings.buttonSettings.exitImage = image;
    serializer.deserialize(STORED, settings, ["scene", "chair"]);
    const icon = { name: "icon" };
    expectValues(settings, {
      interactionPromptSettings: { image: icon },
      arSettings: { buttonSettings: { image: icon } },
      webxrSettings: { unitsMultiplier: 8, buttonSettings: { exitImage: icon } },
    });
    // Starts without "chair". Writing must append it, which gives index 1 again, as in STORED.
    const dependencies = ["scene"];
    expect(JSON.stringify(serializer.serialize(settings, dependencies).node)).toBe(JSON.stringify(STORED));
    expect(dependencies).toEqual(["scene", "chair"]);
  });

  it("gives missing keys their defaults, and leaves missing groups alone", () => {
    const settings = new ViewerSettings();
    // This list has no entry at index 1, so the exported selection ends as null.
    serializer.deserialize(STORED, settings, ["scene"]);
    // Reads a sparse record over the full one. The two groups it names reset their missing keys,
    // down to the XR button, whose width goes from 2 to 80. The prompt and AR groups aren't named,
    // so they keep 5 and 7.
    serializer.deserialize({ customLoading: { enabled: true }, webxrSettings: { enabled: false } }, settings);
    expectValues(settings, {
      loadingSettings: { backgroundColor: "", blur: false, autoplay: true },
      interactionPromptSettings: { imageSize: 5 },
      arSettings: { exportedSelectionId: null, dynamicGeneration: "LEGACY", scaleFactor: 7 },
      webxrSettings: { scaleFactor: 100, buttonSettings: { width: 80, visible: true } },
    });
    // The whitelist is an exception among the missing groups: a record without it empties the
    // list.
    expect(settings.getWhitelistedDomains()).toEqual([]);
  });

  it("passes on changes of the AR button, but not of the XR button", () => {
    const [settings, other, listener] = [new ViewerSettings(), new ViewerSettings(), vi.fn()];
    settings.sigChange.connect(listener);
    // Changing the XR button or the loading settings directly must stay silent.
    settings.webxrSettings.buttonSettings.width = 1;
    settings.loadingSettings.backgroundColor = " ffffff ";
    expect(listener).not.toHaveBeenCalled();
    settings.arSettings.buttonSettings.width = 1;
    settings.webxrSettings.copy(other.webxrSettings);
    // One call comes from the AR button and one from the copy, which also brings the XR button's
    // width back from 1 to 80.
    expect([listener.mock.calls.length, settings.webxrSettings.buttonSettings.width]).toEqual([2, 80]);
  });
});

/** Tuned once for all projects, or switched by cameras and materials. */
const NOT_STORED = [
  ...["roughnessMax", "fadeBorder", "thicknessFactor", "maxRaySpread", "blurRadius"].map(
    (name) => `ssrSettings.${name}`,
  ),
  ...["Dielectric", "Metallic"].flatMap((kind) => [
    `ssrSettings.lowRoughness${kind}`,
    `ssrSettings.highRoughness${kind}`,
  ]),
  ...["dofSettings", "sssSettings"].flatMap((name) => [`${name}.enabled`, `${name}.enabledVisible`]),
  "webxrSettings.enabledVisible",
].sort();

// Guards against a new field that nobody added to a serializer: it would read back as its default
// and appear among the lost ones.
it("stores every field", () => {
  const renderer = new RendererSettings();
  const viewer = new ViewerSettings();
  // Gathers the values under one flat set of names. The prefixes keep groups apart that share
  // field names, such as the two buttons, which would otherwise overwrite each other in the
  // spread.
  const valuesOf = (
    { twoRendererSettings, postprocessOptions }: RendererSettings,
    viewer: ViewerSettings,
  ) => ({
    ...getFieldValues(twoRendererSettings),
    ...getFieldValues(postprocessOptions),
    ...getFieldValues(viewer.loadingSettings, "loadingSettings."),
    ...getFieldValues(viewer.interactionPromptSettings, "interactionPromptSettings."),
    ...getFieldValues(viewer.arSettings, "arSettings."),
    ...getFieldValues(viewer.arSettings.buttonSettings, "arSettings.button."),
    ...getFieldValues(viewer.webxrSettings, "webxrSettings."),
    ...getFieldValues(viewer.webxrSettings.buttonSettings, "webxrSettings.button."),
  });
  const { loadingSettings, interactionPromptSettings, arSettings, webxrSettings } = viewer;
  // Moves the fields away from their defaults. An unchanged field would look the same after
  // reading, whether it was stored or not.
  for (const group of [
    renderer.twoRendererSettings,
    renderer.postprocessOptions,
    loadingSettings,
    interactionPromptSettings,
    arSettings,
    arSettings.buttonSettings,
    webxrSettings,
    webxrSettings.buttonSettings,
  ])
    changeEveryField(group);

  // The first two keys are the ones under which the serializers look in `settings`. The viewer's
  // serializer takes its record directly instead.
  const settings = asStored({
    rendererSettings: new RendererSettingsSerializer().serialize(renderer),
    effectsSettings: new PostprocessOptionsSerializer().serialize(renderer.postprocessOptions),
    zintaraSettings: new ViewerSettingsSerializer().serialize(viewer, []).node,
  });
  // New settings hold only defaults, so a changed value can only get there through the records.
  const readRenderer = new RendererSettings();
  const readViewer = new ViewerSettings();
  new RendererSettingsSerializer().deserialize({ settings }, readRenderer);
  new PostprocessOptionsSerializer().deserialize({ settings }, readRenderer.postprocessOptions);
  new ViewerSettingsSerializer().deserialize(settings.zintaraSettings, readViewer);

  const read: Record<string, unknown> = valuesOf(readRenderer, readViewer);
  // Compares JSON text, since values such as colours are objects and would differ by identity.
  const lost = Object.entries(valuesOf(renderer, viewer)).filter(
    ([name, value]) => JSON.stringify(read[name]) !== JSON.stringify(value),
  );
  // The match is exact both ways: it fails when another field gets lost, and also when a listed
  // field starts to be stored. Both lists are sorted, so the order of the fields doesn't matter.
  expect(lost.map(([name]) => name).sort()).toEqual(NOT_STORED);
});
