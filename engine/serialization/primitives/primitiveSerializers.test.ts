/*
 * Checks the serializers of the primitives on single nodes, without an archive. The first tests
 * feed stored settings through a read and a write and compare the keys, their order and the values
 * given to older layouts. The later ones cover what a square plane adds: a decal with its target,
 * joints and geometry, and the older image planes, which are read as square planes with a
 * material. Most of them change a freshly written node to imitate an older one.
 */
import { describe, expect, it, vi } from "vitest";
import { Matrix4, Vector3 } from "../../core/math";
import { UV_TYPE } from "../../geometry/geometry";
import { getBounds, getUvBounds } from "../../geometry/testing/measures";
import { makeGeometry } from "../../geometry/testing/testGeometries";
import { MaterialPBR } from "../../materials/materialPbr";
import { PrimitiveBox } from "../../objects/primitives/primitiveBox";
import type { PrimitivePluginBaseClass } from "../../objects/primitives/primitivePluginBaseClass";
import { PrimitiveSquarePlane } from "../../objects/primitives/primitiveSquarePlane";
import { BoneObject } from "../../scene/meshes/boneObject";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { SkinJoint } from "../../scene/meshes/skinJoint";
import { TestTexture } from "../../textures/testing/testTexture";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { getBytes, getSerializer, objectNode, readNode, writeNode } from "../testing/testNodes";
import { OpacityTextureType } from "./imagePlaneSerializer";
import { validateOldDecalGeometry } from "./primitiveSquarePlaneSerialize";

/**
 * Reads a node that has nothing but primitive settings, so the rest of the object comes from
 * defaults.
 */
const read = (type: string, primitiveSettings: object) =>
  readNode<PrimitivePluginBaseClass>(objectNode(type, { settings: { primitiveSettings } }));

/**
 * The radius is a formula on purpose: it has to come back as the text "1+1", not as 2.
 */
const ROUND = { roundnessRadius: "1+1", roundnessRadiusSegments: 2, roundnessEnabled: true };
/**
 * The order of these keys matters, because the test below compares JSON text.
 */
const PLANE = {
  width: "30",
  depth: "2*10",
  widthSegments: 2,
  depthSegments: 3,
  ...ROUND,
  cropSettings: { x: 0, y: 0.5, width: 1, height: 0.5 },
  decalOffset: 3,
  decalUseSimple: true,
};

// Numbers in quotes belong to parameters that may be formulas and are written as text. Bare
// numbers belong to plain fields, as in the capsule, and must not turn into strings.
it.each(
  Object.entries({
    PRIMITIVE_BOX: {
      boxDimensions: { x: "2*30", y: "40", z: "9" },
      boxSegments: { x: 2, y: 3, z: 4 },
      ...ROUND,
    },
    PRIMITIVE_CONE: {
      coneRadiusBottom: "7",
      coneHeight: "8",
      coneRadiusSegments: 5,
      coneHeightSegments: 2,
      coneCloseEnds: false,
      ...ROUND,
    },
    PRIMITIVE_CYLINDER: {
      cylinderRadiusTop: "7",
      cylinderRadiusBottom: "7",
      cylinderHeight: "8",
      cylinderRadiusSegments: 5,
      cylinderHeightSegments: 2,
      cylinderCapSegments: 3,
      cylinderCloseEnds: false,
      ...ROUND,
    },
    PRIMITIVE_POLYHEDRON: { polyhedronRadius: "7", polyhedronDetail: 0 },
    PRIMITIVE_SPHERE: { sphereRadius: "7", sphereWidthSegments: 5, sphereHeightSegments: 4 },
    PRIMITIVE_TORUS: {
      torusRingRadius: "7",
      torusTubeRadius: "2",
      torusRingSegments: 5,
      torusTubeSegments: 4,
    },
    PRIMITIVE_TUBE: {
      tubeRadiusIn: "2",
      tubeRadiusOut: "7",
      tubeHeight: "8",
      tubeRadiusSegments: 5,
      tubeHeightSegments: 2,
      tubeSideSegments: 3,
      roundnessRadiusSegments: 2,
      roundnessRadius: "1",
      roundnessEnabled: true,
    },
    PRIMITIVE_CAPSULE: {
      capsuleRadius: 2,
      capsuleHeight: 8,
      capsuleHeightSegments: 2,
      capsuleCapSegments: 3,
      capsuleRadiusSegments: 5,
    },
    SQUARE_PLANE: PLANE,
    SHADOW_PLANE: PLANE,
    CIRCLE_PLANE: { radius: 7, radiusSegments: 5, capSegments: 2 },
    INFINITE_PLANE: { dimensions: { x: 1, y: 2, z: 3 }, offset: 10, angle: 95, segments: 2 },
  }),
)("%s writes the keys that it read, in their order", (type, stored) => {
  // The record says false for "computeNormals" but true is expected back, as reading ignores that
  // key.
  const { node } = writeNode(read(type, { computeNormals: false, ...stored }));
  expect([node.type, JSON.stringify(node.settings.primitiveSettings)]).toEqual([
    type,
    JSON.stringify({ computeNormals: true, ...stored }),
  ]);
});

// The stored bottom radius of 9 is ignored: the cylinder has one radius, read from the top's 5 and
// written to both keys as text. A stored 0 for cap segments or for the decal offset becomes 1. The
// empty tube shows which defaults fill in for missing keys.
it.each<[string, stored: object, expected: object]>([
  [
    "PRIMITIVE_CYLINDER",
    { cylinderRadiusTop: 5, cylinderRadiusBottom: 9, cylinderCapSegments: 0 },
    { cylinderRadiusBottom: "5", cylinderCapSegments: 1 },
  ],
  ["PRIMITIVE_TUBE", {}, { roundnessEnabled: false, roundnessRadius: "4", roundnessRadiusSegments: 4 }],
  [
    "SQUARE_PLANE",
    { decalOffset: 0 },
    { roundnessEnabled: false, roundnessRadiusSegments: 8, decalOffset: 1, decalUseSimple: false },
  ],
  ["CIRCLE_PLANE", { capSegments: 0 }, { capSegments: 1 }],
])("reads the older layout of %s", (type, stored, expected) => {
  expect(writeNode(read(type, stored)).node.settings.primitiveSettings).toMatchObject(expected);
});

it("builds a box from before there was roundness with sharp edges", () => {
  const { geometry } = read("PRIMITIVE_BOX", {
    boxDimensions: { x: "2*30", y: "40", z: 100 },
    boxSegments: { x: 1, y: 1, z: 1 },
  });
  // A box with one segment per side has 6 sides of 2 triangles, so 12 faces. "2*30" is 60, which
  // gives x from -30 to 30, and the plain number 100 is accepted as the input of an expression.
  expect([geometry.getFacesLength(), getBounds(geometry)]).toEqual([12, [-30, -20, 0, 30, 20, 100]]);
});

it("keeps the pivot, the materials and the link between settings", () => {
  const [box, a, b] = [new PrimitiveBox(), new MaterialPBR(), new MaterialPBR()];
  // Two materials with the first one active show that both the list and the choice within it are
  // stored.
  for (const material of [a, b]) box.addMaterialToList(null, material);
  box.setActiveMaterial(null, a);
  box.bakePosition(null, new Vector3(1, 2, 3));
  const [first, second] = [box, box.clone()].map((object) => writeNode(object).node);
  const dependencies = box.getMaterialList();
  const loaded = readNode<PrimitiveBox>(first, { dependencies });
  // Writing the loaded box again must give the same settings, including the id, or objects that
  // share settings would come apart after a second save.
  expect(writeNode(loaded).node.settings).toEqual(first.settings);
  expect([loaded.getActiveMaterial() === a, loaded.additionalMatrix]).toEqual([true, box.additionalMatrix]);

  expect(second.settings.settingsId).toBe(loaded.settings.id);
  // Links two objects as a loader does: the second is created with the settings of the first and
  // only then reads its own node.
  const linked = getSerializer(second.type).makeInstance("linked", loaded.settings) as PrimitiveBox;
  getSerializer(second.type).deserialize(second, linked, [], dependencies);
  // The change is made through one object and measured on the other. The 12 faces of a sharp box
  // appear on `loaded` only if `deserialize` left the two linked.
  linked.settings.roundnessEnabled = false;
  expect(loaded.geometry.getFacesLength()).toBe(12);
});

describe("a decal", () => {
  // Puts a decal on a box from a plane at z = 100, with layer 2 and one joint. The distance from
  // the origin lets the tests tell the plane's space from the world's.
  async function writeDecal() {
    const [box, plane, bone] = [new PrimitiveBox(), new PrimitiveSquarePlane(), new BoneObject()];
    plane.setPosition(new Vector3(0, 0, 100));
    await plane.onDecalTransformEnd({ object: box, matrix: new Matrix4() }, null);
    plane.decal!.layer = 2;
    plane.skinJoints = [new SkinJoint("bone", bone, new Matrix4())];
    const written = writeNode(plane);
    return { box, plane, bone, node: written.node, binaries: await getBytes(written) };
  }

  it("comes back as it was stored, on its target and joints", async () => {
    const { box, plane, bone, node, binaries } = await writeDecal();
    // The target is listed twice and the joint's bone follows it.
    expect(node.referenceDependencies).toEqual([box, box, bone].map((object) => object.getDatabaseId()));
    // The first reference is null, so the target is found only if the record points at the second
    // entry.
    const { decal, skinJoints } = readNode<PrimitiveSquarePlane>(node, {
      binaries,
      references: [null, box, bone],
    });
    expect([decal!.object === box, decal!.layer, skinJoints[0].joint === bone]).toEqual([true, 2, true]);
    expect(getBounds(decal!.geometry)).toEqual(getBounds(plane.decal!.geometry));
  });

  it("is moved into the plane's space when it was stored in the world's", async () => {
    const { plane, node, binaries } = await writeDecal();
    // Without the flag, the same geometry counts as stored in the world's space. The layer is a
    // fraction to show that it is cut to a whole number, 2.7 to 2.
    Object.assign(node.settings.decalSettings, { transformedGeometry: undefined, decalLayer: 2.7 });
    const loaded = readNode<PrimitiveSquarePlane>(node, { binaries, references: [] });
    // Index 5 is the highest z. Moving into the space of a plane at z = 100 lowers it by 100.
    expect(getBounds(loaded.decal!.geometry)[5]).toBeCloseTo(getBounds(plane.decal!.geometry)[5] - 100);
    // With no references the decal has no target, and a decal without one is not written, so the
    // list of primitives stays empty.
    expect([loaded.decal!.layer, writeNode(loaded).node.primitives]).toEqual([2, []]);
  });

  // Runs with and without the flag, because the move into the plane's space would also spoil a
  // geometry that two decals share.
  it.each([true, undefined])("has a geometry of its own beside an equal one (moved: %s)", async (moved) => {
    const { box, node, binaries } = await writeDecal();
    Object.assign(node.settings.decalSettings, { transformedGeometry: moved });
    // One helper serves both reads, so it may hand out the same stored geometry twice.
    const helper = new DataDeserializerHelper();
    const read = () => readNode<PrimitiveSquarePlane>(node, { binaries, references: [null, box], helper });
    const [lower, upper] = [read().decal!, read().decal!];
    expect(getBounds(upper.geometry)).toEqual(getBounds(lower.geometry));
    // Measured after both reads and before the layer changes, so a difference below can only come
    // from the new layer. Raising it from 2 to 5 must lift the upper decal alone.
    const before = getBounds(lower.geometry);
    upper.layer = 5;
    expect(getBounds(lower.geometry)).toEqual(before);
    expect(getBounds(upper.geometry)[5]).toBeGreaterThan(before[5]);
  });

  it("with UVs per vertex gets them per corner", () => {
    const geometry = makeGeometry([], []);
    // Five UV vertices, (0, 1) to (8, 9), serve six corners. The triangle 3, 3, 4 repeats an index
    // and is dropped. The corners 2, 1, 0 then pick (4, 5), (2, 3) and (0, 1), which joined give
    // "452301".
    geometry.uvs.set(UV_TYPE.TEXCOORD0, Float32Array.of(0, 1, 2, 3, 4, 5, 6, 7, 8, 9));
    geometry.uvIndices.set(UV_TYPE.TEXCOORD0, Uint32Array.of(2, 1, 0, 3, 3, 4));
    validateOldDecalGeometry(geometry);
    expect([geometry.uvs, geometry.uvIndices].map((sets) => sets.get(UV_TYPE.TEXCOORD0)!.join(""))).toEqual([
      "452301",
      "210",
    ]);
  });
});

describe("an image plane", () => {
  const SIZE = { width: 50, height: 20, widthtSegments: 2, heightSegments: 3 };
  // The tests compare by identity with this one texture, so a copy of it would make them fail.
  const image = new TestTexture();
  const getMaterial = (plane: PrimitiveSquarePlane) => plane.getActiveMaterial() as MaterialPBR;

  // The helper already knows a texture under the key "image", and index 0 of the binary
  // dependencies leads to it, so no image data is needed. The given settings come last and can
  // replace the defaults.
  function readWithImage(settings: object) {
    const helper = new DataDeserializerHelper({ existingTextures: new Map([["image", image]]) });
    const members = {
      settings: { ...SIZE, imageDependencyIdx: 0, ...settings },
      binaryDependencies: ["image"],
    };
    return readNode<PrimitiveSquarePlane>(objectNode("IMAGE_PLANE", members), { helper });
  }

  it("of version 3 becomes a whole plane with a crop", () => {
    const plane = readWithImage({
      version: 3,
      mapping: { repeatX: 0.5, repeatY: 0.25, offsetX: 0.25, offsetY: 0.5 },
    });
    // The stored size is that of the visible part: 50 / 0.5 makes the whole plane 100 wide and 20
    // / 0.25 makes it 80 deep. The crop counts y from the top, so an offset of 0.5 from the bottom
    // becomes 1 - 0.5 - 0.25 = 0.25.
    const cropSettings = { x: 0.25, y: 0.25, width: 0.5, height: 0.25 };
    expect(writeNode(plane).node).toMatchObject({
      type: "SQUARE_PLANE",
      settings: {
        primitiveSettings: {
          width: "100",
          depth: "80",
          depthSegments: 3,
          roundnessRadius: "0",
          cropSettings,
        },
      },
    });
    // The visible part is still 50 by 20. Its y runs from 0 to 20 because v from 0.5 to 0.75 is
    // the third quarter of a depth that runs from -40 to 40.
    expect([getBounds(plane.geometry), getUvBounds(plane.geometry)]).toEqual([
      [-25, 0, 0, 25, 20, 0],
      [0.25, 0.5, 0.75, 0.75],
    ]);
  });

  // The expected values follow the order of the list in the test: image used for opacity,
  // inverted, opacity taken from RGB, emission multiplier, red of the base color. With emission
  // the base color is black, so the image is not lit as well.
  it.each([
    [{ activeOpacityTextureIdx: OpacityTextureType.WHITE, emission: true }, [true, true, true, 1, 0]],
    [{ activeOpacityTextureIdx: OpacityTextureType.BLACK }, [true, false, true, 0, 1]],
    [{}, [false, false, false, 0, 1]],
  ])("of version 4 with %o gets a material that shows the image", (settings, expected) => {
    const plane = readWithImage({ version: 4, ...settings });
    const { opacityConfig, opacityFromRGB, emissionMultiplier, baseColor } = getMaterial(plane);
    expect([
      opacityConfig.texture === image,
      opacityConfig.filters.invert,
      opacityFromRGB,
      emissionMultiplier,
      baseColor.x,
    ]).toEqual(expected);
  });

  it.each([false, true])(
    "takes its opacity from the alpha channel unless that is white: %s",
    async (isWhite) => {
      const hasWhiteAlpha = vi.spyOn(image, "hasWhiteAlpha").mockReturnValue(isWhite);
      const plane = readWithImage({ version: 4, activeOpacityTextureIdx: OpacityTextureType.ALPHA });
      // The alpha channel may be examined only after the read has returned, so the test waits for
      // that call before it looks at the material.
      await expect.poll(() => hasWhiteAlpha).toHaveBeenCalled();
      hasWhiteAlpha.mockRestore();
      expect(getMaterial(plane).opacityConfig.texture).toBe(isWhite ? null : image);
    },
  );

  // Without a stored size the plane takes that of its mesh, 200 by 100. With one, the settings win
  // and the mesh is ignored for the size.
  it.each([
    [{}, [200, 100]],
    [{ version: 2, ...SIZE }, [50, 20]],
  ])("of an older version, %o, has its image in a stored material", async (settings, size) => {
    // Two triangles that form a rectangle of 200 by 100.
    const mesh = new BufferObject(
      makeGeometry(
        [
          [0, 0, 0],
          [200, 0, 0],
          [200, 100, 0],
          [0, 100, 0],
        ],
        [0, 1, 2, 2, 3, 0],
      ),
    );
    const stored = new MaterialPBR();
    stored.colorConfig.texture = image;
    mesh.setActiveMaterial(null, stored);
    const written = writeNode(mesh);
    // Keeps the mesh's geometry and material links but changes the type, and replaces the
    // settings, to imitate an older image plane.
    const node = { ...written.node, type: "IMAGE_PLANE", settings };
    const plane = readNode<PrimitiveSquarePlane>(node, {
      binaries: await getBytes(written),
      dependencies: [stored],
    });
    expect([plane.settings.width, plane.settings.depth]).toEqual(size);
    expect([plane.getMaterialList().length, getMaterial(plane).emissionConfig.texture === image]).toEqual([
      1,
      true,
    ]);
  });
});
