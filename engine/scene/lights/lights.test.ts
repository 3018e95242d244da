/*
 * Checks four kinds of light and their settings: how typed values become intensity and brightness,
 * how edits and copies are announced, where lights and targets lie, what gets drawn and what is
 * exported. Most cases run over tables of classes, so one body covers each kind and expected lists
 * follow the order of those tables. Drawing goes through a stub scene that records lights and mesh
 * tasks, which are then reduced to boxes and materials. Expected numbers rest on the defaults:
 * input 10, position (0, 0, 200) and a target 200 away.
 */
import { describe, expect, it } from "vitest";
import { Euler, Matrix4, Quaternion, Vector2, Vector3 } from "../../core/math";
import { recordChanges } from "../../core/testing/recordChanges";
import { Camera } from "../cameras/camera";
import type { MeshTask } from "../meshTask";
import { NullRenderScene } from "../nullRenderScene";
import {
  LIGHTS_AND_CAMERA_MATERIAL_FACES_SEMITRANSPARENT as FACES,
  LIGHTS_AND_CAMERA_MATERIAL_LINES as LINES,
} from "../outlines/outlineMaterials";
import { TestObject } from "../testing/testObjects";
import { DirectionalLight, DirectionalLightSettings } from "./directionalLight";
import type { ExportLightData } from "./exportLightData";
import type { Light } from "./light";
import type { LightSettings } from "./lightSettings";
import { PointLight, PointLightSettings } from "./pointLight";
import { RectangleLight, RectangleLightSettings } from "./rectangleLight";
import { SpotLight, SpotLightSettings } from "./spotLight";

/**
 * The order counts: the export test lists its expected records in this order.
 */
const KINDS = [DirectionalLight, PointLight, RectangleLight, SpotLight];
/**
 * Directional settings must stay first, since the colour test expects its one repeated change at
 * that index.
 */
const SETTINGS: (new () => LightSettings)[] = [
  DirectionalLightSettings,
  PointLightSettings,
  RectangleLightSettings,
  SpotLightSettings,
];

/**
 * Rounds to 4 decimals. Adding 0 turns -0 into 0, which `toEqual` would otherwise tell apart.
 */
const round = (vector: Vector3) => vector.toArray().map((value) => Math.round(value * 1e4) / 1e4 + 0);

describe("the settings", () => {
  it("scale the intensity that users type", () => {
    const settings = new PointLightSettings();
    // The input is multiplied by 4 / 100 and then clamped to 0 to 100: 10 gives 0.4, while 3000
    // gives 120 and ends at 100.
    for (const [input, intensity] of [
      ["10", 0.4],
      ["100", 4],
      ["3000", 100],
      ["-5", 0],
    ] as const) {
      settings.intensityInput = input;
      expect(settings.intensity).toBe(intensity);
    }
    // The way back clamps first, so 150 becomes 100 and then 100 * 100 / 4 = 2500. The rows build
    // on each other: NaN passes through the clamp and must leave the 2500 of the row before, and
    // the 0 ahead of infinity makes its 2500 a real change.
    for (const [intensity, input] of [
      [0.4, "10"],
      [150, "2500"],
      [Number.NaN, "2500"],
      [0, "0"],
      [Number.POSITIVE_INFINITY, "2500"],
    ] as const) {
      settings.intensity = intensity;
      expect(settings.intensityExpression.input).toBe(input);
    }
  });

  it("emit what really changes, and equal colours of a directional light", () => {
    // Makes the same edit twice and returns how many changes each round emitted. An edit must emit
    // the settings themselves, not the marked object that a copy emits.
    const edit = <Settings extends LightSettings>(
      settings: Settings,
      change: (settings: Settings) => void,
    ) => {
      const takeChanges = recordChanges(settings.sigChange);
      change(settings);
      const changes = takeChanges();
      expect(changes.every((emitted) => emitted === settings)).toBe(true);
      change(settings);
      return [changes.length, takeChanges().length];
    };
    for (const Settings of SETTINGS) {
      // Two fields are assigned, so the first round emits twice; the second finds equal values and
      // stays silent.
      expect(edit(new Settings(), (s) => Object.assign(s, { dynamic: true, useAO: true }))).toEqual([2, 0]);
      expect(edit(new Settings(), (s) => Object.assign(s.shadow, { casting: true }))).toEqual([1, 0]);
      expect(edit(new Settings(), (s) => Object.assign(s, { intensity: 1 }))).toEqual([1, 0]);
    }
    const red = (settings: LightSettings) => Object.assign(settings, { color: new Vector3(1, 0, 0) });
    // Index 1 picks the repeated edit. The directional setter writes without comparing, so it
    // emits again for an equal red.
    expect(SETTINGS.map((Settings) => edit(new Settings(), red)[1])).toEqual([1, 0, 0, 0]);
    expect(edit(new DirectionalLightSettings(), (s) => Object.assign(s, { angleDegrees: 5 }))).toEqual([
      1, 0,
    ]);
    expect(edit(new SpotLightSettings(), (s) => Object.assign(s, { radius: 5, maxDistance: 9 }))).toEqual([
      2, 0,
    ]);
    const size = new Vector2(300, 100);
    expect(edit(new RectangleLightSettings(), (s) => Object.assign(s, { size }))).toEqual([1, 0]);
  });

  it("take over everything with one marked change", () => {
    for (const Settings of SETTINGS) {
      const source = new Settings();
      const settings = new Settings();
      const isCopy = (change: object) => "isCopy" in change;
      const takeChanges = recordChanges(settings.sigChange, isCopy);
      // Both sides still have their defaults, and `copy` returns early when they are equal.
      settings.copy(source);
      expect(takeChanges()).toEqual([]);

      // The shadow is copied with `false` and only the marked change may come out, so `[true]`
      // also rules out an unmarked one.
      source.shadow.casting = true;
      settings.copy(source);
      expect(takeChanges()).toEqual([true]);

      source.color = new Vector3(0, 0.5, 1);
      source.dynamic = true;
      for (const expression of source.getExpressions()) expression.input = "2 * 21";
      expect(settings.equals(source)).toBe(false);
      settings.copy(source);
      // Copying formulas may emit plain edits on the way, so just the marked changes are counted
      // here.
      expect(takeChanges().filter((marked) => marked)).toEqual([true]);
      expect(settings.equals(source)).toBe(true);
      expect(settings.clone().equals(source)).toBe(true);
      // The id isn't part of what is copied or compared.
      expect(settings.id).not.toBe(source.id);
    }
  });
});

describe("a light", () => {
  // All start at intensity 0.4. The sun divides it by its solid angle, 2π(1 - cos 3°) = 0.00861,
  // which gives 46.45. The others use 0.4e6 / (π * area): a rectangle of 200 by 100 has area 20000
  // and gives 6.3662.
  it.each([
    ["directional", new DirectionalLight(), 46.4528],
    ["point", new PointLight(), 25.3303],
    ["rectangle", new RectangleLight(), 6.3662],
    ["spot", new SpotLight(), 4503.1636],
  ])("is as bright as its surface allows: %s", (_, light, luminance) => {
    expect(light.getLuminance()).toBeCloseTo(luminance, 3);
  });

  it("stays finite without a surface", () => {
    const [sun, point, rectangle, spot] = [
      new DirectionalLight(),
      new PointLight(),
      new RectangleLight(),
      new SpotLight(),
    ];
    // 0.1 is the smallest angle that counts. An angle of 0 must give exactly the same luminance,
    // while the setting itself keeps the 0 that was entered.
    sun.settings.angleDegrees = 0.1;
    const brightest = sun.getLuminance();
    sun.settings.angleDegrees = 0;
    expect(sun.getLuminance()).toBe(brightest);
    expect(sun.settings.angleDegrees).toBe(0);

    // An area that isn't above 0 gives luminance 0 instead of a division by it. The spot gets
    // there through an input that yields no usable radius.
    point.settings.radius = 0;
    rectangle.settings.size = new Vector2(0, 100);
    spot.settings.radiusExpression.input = "nothing";
    expect([point, rectangle, spot].map((light) => light.getLuminance())).toEqual([0, 0, 0]);
  });

  it("is never scaled", () => {
    const parent = new TestObject();
    parent.setPosition(new Vector3(10, 0, 0));
    for (const Kind of KINDS) {
      const light = new Kind();
      // Set again for each kind, because the end of the loop resets it. If this scale counted, z
      // would be 4 * 200 = 800.
      parent.setScale(new Vector3(2, 3, 4));
      parent.setChild(light);
      // Tries each way to scale the light itself: the setter, the combined setter and the state
      // field.
      light.setScale(new Vector3(5, 5, 5));
      light.setPositionOrientationScale(new Vector3(0, 0, 200), new Quaternion(), new Vector3(5, 5, 5));
      light.setStateField("scale_x", 5);
      expect(light.getMatrix().elements).toEqual(new Matrix4().makeTranslation(10, 0, 200).elements);
      // The parent's position still counts, hence x = 10, but changing its scale must not move the
      // light.
      parent.setScale(new Vector3(1, 1, 1));
      expect(light.getMatrix().elements).toEqual(new Matrix4().makeTranslation(10, 0, 200).elements);
    }
  });

  it("is aimed at its target", () => {
    const light = new SpotLight();
    const view = light.getTargetViewData();
    // The target lies 200 along the light's negative z axis, so from z = 200 it falls on the
    // origin.
    expect([view.position, view.target, view.lookAtVector, view.directionVector].map(round)).toEqual([
      [0, 0, 200],
      [0, 0, 0],
      [0, 0, -1],
      [0, 0, 1],
    ]);
    expect(view.distance).toBe(200);
    // A quarter turn about y takes negative z to negative x: (-200, 0, 0) plus the light's
    // position gives (-200, 0, 200).
    light.setEuler(new Euler(0, Math.PI / 2, 0));
    expect(round(light.getLocalTargetPosition())).toEqual([-200, 0, 200]);
  });

  it("shares its settings with its clones, whose formulas may refer to it", () => {
    for (const Kind of KINDS) {
      const light = new Kind();
      light.setName("Lamp");
      light.lightEnableRenderGeometry();
      const clone = light.clone();
      expect(clone).toBeInstanceOf(Kind);
      expect(clone.settings).toBe(light.settings);
      expect([clone.getName(), clone.isLightGeometryRendered()]).toEqual(["Lamp", true]);

      const settings: LightSettings = light.getSettings();
      // Each formula reads the z position of the light that the settings have as their context.
      for (const expression of settings.getExpressions()) expression.input = "GET(SELF(), 'position')[2]";
      light.setSettings(settings as never);
      // The set folds equal values together, so a single number means that all formulas agree.
      const getValues = (light: Light) => [
        ...new Set(light.settings.getExpressions().map(({ value }) => value)),
      ];
      expect(getValues(clone)).toEqual([200]);

      // Once unlinked, the clone's formulas must refer to the clone and give 400, while the
      // original's keep giving 200.
      clone.setPosition(new Vector3(0, 0, 400));
      clone.unlinkSettings();
      expect([getValues(light), getValues(clone)]).toEqual([[200], [400]]);
    }
  });
});

describe("drawing", () => {
  function collect(light: Light, options: object | null) {
    const tasks: MeshTask[] = [];
    const lights: unknown[] = [];
    const scene = new NullRenderScene(options);
    // Tasks are copied as they arrive, so later writes to the same object can't alter what was
    // recorded.
    scene.addMeshTask = (task) => tasks.push({ ...task });
    scene.addLight = (...args) => lights.push(args);
    // The parent is scaled by 2 on purpose: lights drop that scale, so the boxes below stay at z =
    // 200 and not 400.
    light.collectRenderTasks(scene, new Matrix4().makeScale(2, 2, 2));
    return { tasks, lights };
  }

  /** The box that each task fills in the world, and its materials. */
  const describeTasks = ({ tasks }: ReturnType<typeof collect>) =>
    tasks.map(({ worldMatrix: matrix, geometry, facesMaterial: faces, edgesMaterial: edges }) => {
      const { min, max } = geometry.getBoundaryBox(undefined, matrix);
      return [round(min), round(max), faces, edges];
    });

  // Stands beside the lights at their height, turned a quarter about y. The point light's disc
  // turns to it, which is why its box is flat in x.
  const activeCamera = new Camera();
  activeCamera.setPosition(new Vector3(300, 0, 200));
  activeCamera.setEuler(new Euler(0, Math.PI / 2, 0));

  const TARGET_LINE = [[0, 0, 0], [0, 0, 200], null, LINES];
  // The surface is the first shape of a light and the outlines follow in drawing order. The sun's
  // radius is tan 3° * 200 = 10.4816, and the spot's cone of 45° is 200 wide to each side at the
  // target. Both tests below use these same light objects, so what one sets stays for the other.
  const SHAPES = [
    {
      light: new DirectionalLight(),
      surface: [
        [-10.4816, -10.4816, 200],
        [10.4816, 10.4816, 200],
      ],
      outlines: [TARGET_LINE],
    },
    {
      light: new PointLight(),
      surface: [
        [0, -20, 180],
        [0, 20, 220],
      ],
      outlines: [],
    },
    {
      light: new RectangleLight(),
      surface: [
        [-100, -50, 200],
        [100, 50, 200],
      ],
      outlines: [TARGET_LINE],
    },
    {
      light: new SpotLight(),
      surface: [
        [-3, -3, 200],
        [3, 3, 200],
      ],
      outlines: [[[-200, -200, 0], [200, 200, 0], null, LINES], TARGET_LINE],
    },
  ];

  it.each(SHAPES)("outlines the light where the scene is edited", ({ light, surface, outlines }) => {
    // Stands in for a selection: whole objects, the object whose handles are being picked, and the
    // handles picked on it.
    const selectBy = (objects: unknown[], object: unknown, handles: unknown[]) => ({
      activeCamera,
      selection: { object, getObjects: () => new Set(objects), getSubObjects: () => new Set(handles) },
    });
    const target = "targetPoint" in light ? light.targetPoint : null;
    // The surface is filled when the light is selected, or when its target is picked as a handle
    // of this very light. A point light has no target, so the third row expects no fill for it; in
    // the last row the handle has no owner.
    for (const [options, faces] of [
      [{ activeCamera }, null],
      [selectBy([light], null, []), FACES],
      [selectBy([], light, [target]), target && FACES],
      [selectBy([], null, [target]), null],
    ] as const) {
      expect(describeTasks(collect(light, options))).toEqual([[...surface, faces, LINES], ...outlines]);
    }
  });

  it.each(SHAPES)("shows what shines elsewhere, if anybody asks for it", ({ light, surface }) => {
    light.settings.color = new Vector3(1, 0, 0);
    const options = { activeCamera, renderModeActive: true };
    // Nothing is drawn, yet the light is still added to the scene and shines.
    expect(collect(light, options)).toEqual({ tasks: [], lights: [[light, false]] });
    // Forced geometry shows the surface alone, without edges or helpers. The sun is drawn only in
    // edit mode, so forcing it changes nothing.
    const shown = light instanceof DirectionalLight ? [] : [[...surface, light.lightMaterial, null]];
    expect(describeTasks(collect(light, { ...options, forceLightGeometry: true }))).toEqual(shown);
    expect(light.lightMaterial.emissionColor.toArray()).toEqual([1, 0, 0]);
  });

  it("lights the scene while the light is visible", () => {
    const light = new PointLight();
    // Without an active camera a point light gives no task, even in edit mode. The second value
    // handed over with the light tells whether shadows are disabled.
    expect(collect(light, { disableShadows: true })).toEqual({ tasks: [], lights: [[light, true]] });
    expect(collect(light, null).lights).toEqual([[light, false]]);
    light.setVisible(false);
    expect(collect(light, null).lights).toEqual([]);
  });
});

it("exports the values of its kind", () => {
  const records = KINDS.flatMap((Kind) => new Kind().getExportObjects());
  // Values that a kind doesn't supply come out as null. The range is the default `maxDistance`,
  // which the sun doesn't have.
  expect(records.map(({ type, range, spot, rectangle }) => [type, range, spot, rectangle])).toEqual([
    ["directional", null, null, null],
    ["point", 10000, null, null],
    ["rectangle", 10000, null, { size: new Vector2(200, 100) }],
    ["spot", 10000, { innerConeAngle: 38.25, outerConeAngle: 45 }, null],
  ]);
  for (const record of records) {
    expect(record).toMatchObject({ intensity: 0.4, color: new Vector3(1, 1, 1), parent: -1 });
    expect(record.position).toEqual(new Vector3(0, 0, 200));
    expect(record.isEmpty()).toBe(false);
  }
});

it("clones and copies exported records", () => {
  const [spot] = new SpotLight().getExportObjects() as ExportLightData[];
  const [point] = new PointLight().getExportObjects() as ExportLightData[];
  expect(spot.clone()).toEqual(spot);
  // The record clones its colour, so changing one record's colour leaves the other's alone.
  expect(spot.clone().color).not.toBe(spot.color);
  // Copying changes even the kind of the record, but it keeps its own id.
  expect(point.copy(spot)).toMatchObject({ type: "spot", spot: spot.spot, position: spot.position });
  expect(point.boundLoId).not.toBe(spot.boundLoId);
});

it("has a place and a target, but no pivot, size or surface to edit", () => {
  const light = new SpotLight();
  light.setPosition(new Vector3(1, 2, 3));
  expect(round(light.getLocalLightPosition())).toEqual([1, 2, 3]);
  expect(light.targetPoint.getLocalSizeExpression()).toBeNull();
  // Each of the three answers has to be false; a single true fails the check.
  expect([light.canResetPivot(), light.canHaveTextureProjection(), light.hasModificators()]).not.toContain(
    true,
  );
});
