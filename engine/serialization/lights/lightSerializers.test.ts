/*
 * Checks the light serializers against stored JSON and, in places, against the render records
 * computed from the lights. Complete settings make a round trip as strings; partial ones show what
 * is required, what falls back to a default and how older layouts are read. The helpers build a
 * node, read it into a new light and write the settings of a light, so that a case can run for
 * several kinds.
 */
import { describe, expect, it } from "vitest";
import { RenderShadowsSphereLight } from "../../render/scene/lights/renderSphereLight";
import { RenderSpotLight } from "../../render/scene/lights/renderSpotLight";
import type { Light } from "../../scene/lights/light";
import type { LightWithTarget } from "../../scene/lights/lightWithTarget";
import { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import type { LibraryObjectNode } from "../records/libraryObjectNode";
import type { LibraryObjectSerializer } from "../serializer";
import {
  DirectionalLightSerializer,
  PointLightSerializer,
  RectangleLightSerializer,
  SpotLightSerializer,
} from "./lightSerializers";

const directional = new DirectionalLightSerializer();
const point = new PointLightSerializer();
const rectangle = new RectangleLightSerializer();
const spot = new SpotLightSerializer();
/**
 * The kinds with a target point. The point light has none and so appears only in KINDS.
 */
const AIMED: LibraryObjectSerializer<LightWithTarget>[] = [directional, rectangle, spot];
const KINDS: LibraryObjectSerializer<Light>[] = [...AIMED, point];

/**
 * What the switches come to when they are read from an empty common object.
 */
const OFF = { renderLightGeometry: false, dynamic: false, useAO: false };
/**
 * Together with a version or a "targetable" pose this is enough to read each kind. Kinds without a
 * size ignore that key.
 */
const REQUIRED = { common: {}, color: [1, 1, 1], size: ["200", "100"], shadow: {} };

/** A node as it lies in a project. */
function createNode(settings: unknown, envelope: Partial<LibraryObjectNode> = {}): LibraryObjectNode {
  const transform = { translation: ["0", "0", "0"], rotation: [0, 0, 0, 1], scale: ["1", "1", "1"] };
  // The trip through JSON removes keys that are undefined but keeps null, so a test can take a key
  // away by setting it to undefined.
  return JSON.parse(JSON.stringify({ name: "Lamp", ...transform, settings, ...envelope }));
}

function read<Kind extends Light>(
  serializer: LibraryObjectSerializer<Kind>,
  settings: unknown,
  envelope?: Partial<LibraryObjectNode>,
): Kind {
  // The new light starts with default settings, which is what a record with gaps is compared with.
  const light = serializer.makeInstance("light");
  serializer.deserialize(createNode(settings, envelope), light);
  return light;
}

function write<Kind extends Light>(serializer: LibraryObjectSerializer<Kind>, light: Kind): string {
  const { node, binaryDependencies } = serializer.serialize(new FileStatisticsTracker(), light);
  // Applies to each light written here: nothing of it goes into a binary.
  expect(binaryDependencies).toEqual([]);
  return JSON.stringify(node.settings);
}

/**
 * Adding 0 turns -0 into 0, which toEqual would otherwise tell apart.
 */
const round = (values: readonly number[]) => values.map((value) => Math.round(value * 1e4) / 1e4 + 0);

describe("the settings of a light", () => {
  // The keys stand in the order of each kind's fields, which isn't the same for all, and the point
  // light has no version.
  it.each<[string, LibraryObjectSerializer<Light>, string]>([
    [
      "directional",
      directional,
      '{"version":1,"common":{"renderLightGeometry":true,"dynamic":false,"useAO":true},"targetDistance":150,' +
        '"settingsId":"shared","radius":5,"color":[0.5,0.25,1],"intensity":"5 * 6",' +
        '"shadow":{"__version":2,"casting":true,"extent":[1,2,3]}}',
    ],
    [
      "point",
      point,
      '{"common":{"renderLightGeometry":true,"dynamic":true,"useAO":false},"settingsId":"shared","radius":"3 + 4",' +
        '"color":[0.5,0.25,1],"intensity":"30","maxDistance":500,"falloffOffset":2,' +
        '"shadow":{"__version":2,"casting":true}}',
    ],
    [
      "rectangle",
      rectangle,
      '{"version":1,"common":{"renderLightGeometry":false,"dynamic":true,"useAO":false},"settingsId":"shared",' +
        '"targetDistance":150,"size":["300","2 * 40"],"color":[0.5,0.25,1],"intensity":"30","maxDistance":500,' +
        '"falloffOffset":2,"shadow":{"__version":2,"casting":false}}',
    ],
    [
      "spot",
      spot,
      '{"version":1,"common":{"renderLightGeometry":true,"dynamic":true,"useAO":true},"targetDistance":150,' +
        '"settingsId":"shared","radius":"7","color":[0.5,0.25,1],"intensity":"30","coneWidthDegreesInner":20,' +
        '"coneWidthDegreesOuter":30,"maxDistance":500,"falloffOffset":2,"shadow":{"__version":2,"casting":true}}',
    ],
  ])("are written as they were read: %s", (_, serializer, stored) => {
    // The id has to be given here, because the field for "settingsId" is written but not read;
    // otherwise "shared" wouldn't come back.
    const light = serializer.makeInstance("light", serializer.makeSettingsInstance("shared"));
    serializer.deserialize(createNode(JSON.parse(stored)), light);
    expect(write(serializer, light)).toBe(stored);
  });

  it("are read from a list, with plain numbers for inputs", () => {
    // An older layout: the record lies in an array, and the intensity is a number instead of an
    // input.
    const light = read(point, [
      {
        common: {},
        radius: "20",
        color: [0.5, 0.5, 0.5],
        intensity: 0.4,
        maxDistance: 500,
        shadow: { casting: true },
      },
    ]);
    const record = new RenderShadowsSphereLight();
    record.update(light);
    expect(round(record.color.toArray())).toEqual([5.5128, 5.5128, 5.5128]);
    // The near distance comes to 21 for a radius of 20, and the far one is maxDistance.
    expect([record.shadowNear, record.shadowFar]).toEqual([21, 500]);
    // Written in the current layout, without the array. The intensity is now an input, and
    // falloffOffset, which the node lacked, appears with its default of 1.
    expect(JSON.parse(write(point, light))).toEqual({
      common: OFF,
      settingsId: light.settings.id,
      radius: "20",
      color: [0.5, 0.5, 0.5],
      intensity: "10",
      maxDistance: 500,
      falloffOffset: 1,
      shadow: { __version: 2, casting: true },
    });

    // Plain numbers are also read when there is a version. The radius of 5 is kept, while an
    // intensity of 150 ends at 100.
    expect(read(spot, { ...REQUIRED, version: 1, radius: 5, intensity: 150 }).settings).toMatchObject({
      radius: 5,
      intensity: 100,
    });
    expect(read(rectangle, { ...REQUIRED, version: 1, size: [300, 150] }).settings.size).toEqual({
      x: 300,
      y: 150,
    });
  });

  it("count sizes without a value as 0", () => {
    const { size } = read(rectangle, { ...REQUIRED, version: 1, size: [300, "?"] }).settings;
    expect(size).toEqual({ x: 300, y: 0 });
  });

  it("keep their defaults where the node has no usable value", () => {
    for (const serializer of KINDS) {
      // Covers a key that is absent and one that is null, as only the latter survives in the JSON.
      for (const missing of [undefined, null]) {
        const numbers = {
          targetDistance: missing,
          radius: missing,
          maxDistance: missing,
          intensity: missing,
        };
        const light = read(serializer, { ...REQUIRED, version: 1, ...numbers });
        expect(light.settings.equals(serializer.makeInstance("new").settings)).toBe(true);
        // The distance isn't part of the settings, so the comparison above doesn't cover it.
        if ("targetPoint" in light) expect((light as LightWithTarget).targetPoint.getDistance()).toBe(200);
      }
    }
  });

  it("are refused without what every layout has", () => {
    for (const serializer of KINDS) {
      for (const key of ["common", "color", "shadow"]) {
        const settings = { ...REQUIRED, version: 1, [key]: undefined };
        expect(() => read(serializer, settings)).toThrow(`Missing "${key}"`);
      }
    }
    expect(() => read(rectangle, { ...REQUIRED, version: 1, size: undefined })).toThrow('Missing "size"');
    // Without a version the record counts as the oldest layout, whose target has to come from
    // "targetable".
    for (const serializer of AIMED) expect(() => read(serializer, REQUIRED)).toThrow('Missing "targetable"');
  });

  it("can be shared, but not the targets", () => {
    const settings = spot.makeSettingsInstance("shared");
    // Both lights are made with the same settings object, but each is read from its own node with
    // its own distance.
    const lights = [100, 300].map((targetDistance) => {
      const light = spot.makeInstance("", settings);
      spot.deserialize(
        createNode({ ...REQUIRED, version: 1, targetDistance, coneWidthDegreesOuter: 45 }),
        light,
      );
      return light;
    });
    // Changed through the first light after both were read; the second must follow, which shows
    // that reading didn't separate their settings.
    lights[0].settings.coneWidthDegreesOuter = 60;
    const records = lights.map((light) => {
      const record = new RenderSpotLight();
      record.update(light);
      return record.outerCos;
    });
    // The cosine of 60° is 0.5. With settings of its own, the second light would still give the
    // 0.7071 of 45°.
    expect(round(records)).toEqual([0.5, 0.5]);
    expect(lights.map((light) => light.settings.coneWidthDegreesOuter)).toEqual([60, 60]);
    expect(lights.map((light) => light.targetPoint.getDistance())).toEqual([100, 300]);
  });
});

describe("the target of a light", () => {
  // Sine and cosine of 45°, so [0, HALF, 0, HALF] is a turn of 90° about y.
  const HALF = Math.SQRT1_2;
  const up = [0, 1, 0];

  // A light that isn't turned looks along -z, so a target at (0, 0, -200) needs no rotation, while
  // one at (100, 0, 0) takes -90° about y.
  it.each([
    { target: [0, 0, -200], position: [0, 0, 0], pose: [0, 0, 0], rotation: [0, 0, 0, 1], distance: 200 },
    {
      target: [100, 0, 0],
      position: [0, 0, 0],
      pose: [0, 0, 0],
      rotation: [0, -HALF, 0, HALF],
      distance: 100,
    },
    // The node stands at (10, 0, 0) and is turned about y.
    {
      target: [0, 0, 0],
      position: [0, 0, 10],
      pose: [20, 0, 0],
      rotation: [0, HALF, 0, HALF],
      distance: 10,
      envelope: {
        translation: ["10", "0", "0"],
        rotation: [0, HALF, 0, HALF] as [number, number, number, number],
      },
    },
  ])("comes from a pose in the oldest layout", ({ target, position, pose, rotation, distance, envelope }) => {
    for (const serializer of AIMED) {
      const light = read(
        serializer,
        { ...REQUIRED, targetable: { position, target, upVector: up } },
        envelope,
      );
      // In the last row the node's turn carries the position (0, 0, 10) to (10, 0, 0), and its
      // translation adds another 10, which gives 20. The pose itself looks along -z, so only the
      // node's rotation remains.
      expect(round(light.getPosition().toArray())).toEqual(pose);
      expect(round(light.getQuaternion().toArray())).toEqual(round(rotation));
      expect(light.targetPoint.getDistance()).toBe(distance);
    }
  });

  it("is at least 1 away", () => {
    const light = read(rectangle, { ...REQUIRED, version: 1, targetDistance: 0.5 });
    // The stored 0.5 is raised to the minimum, not replaced by the default of 200.
    expect(light.targetPoint.getDistance()).toBe(1);
  });
});

it("makes lights with the given ids and the name of their kind", () => {
  const light = spot.makeInstance("a", null, "b");
  expect([light.databaseId, light.instanceId, light.getName()]).toEqual(["a", "b", "Spot Light"]);
  // A null instance id is kept, not replaced by a generated one.
  expect(point.makeInstance("a", null, null).instanceId).toBeNull();
});
