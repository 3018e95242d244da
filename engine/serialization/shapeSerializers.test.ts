/*
 * Checks how stored 3D text, SVG objects, clipping planes, splats and CAD objects are read, mostly
 * by reading a hand-written or altered node and comparing what comes out or what is written again.
 * Older record versions, damaged bytes and lost binaries get the most attention. Most cases use
 * the node helpers directly, while the lost-binary cases pack and reopen a whole project, so that
 * binaries are matched by name as well.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { computeHash } from "../core/files/hash";
import { Matrix4, Vector3 } from "../core/math";
import { makeCadObject } from "../loading/testing/shapeKinds";
import { TestProject } from "../loading/testing/testProject";
import { MaterialPBR } from "../materials/materialPbr";
import { NurbsObject } from "../objects/cad/nurbsObject";
import { ClippingPlane } from "../objects/clipping/clippingPlane";
import { allocateSplats } from "../objects/splats/splatData";
import type { SVGObject } from "../objects/svg/svgObject";
import type { Text3D } from "../objects/text/text3D";
import { packSplatBinary, unpackSplatBinary } from "./splats/splatBinary";
import { getBytes, objectNode, readNode, writeNode } from "./testing/testNodes";

// Keeps warnings out of the test output. Restoring after each test also undoes the spies that
// single tests set on `fetch`, `console.error` and the meshing.
beforeEach(() => void vi.spyOn(console, "warn").mockImplementation(() => {}));
afterEach(() => void vi.restoreAllMocks());

describe("3D text", () => {
  // The matrix is the identity and disagrees with the other three members on purpose of the rows
  // below: versions up to 1 must follow position, scale and orientation, version 2 the matrix.
  const placement = {
    position: [0, 0, 10],
    scale: [2, 2, 2],
    orientation: [0, 0, 1, 0],
    matrix: new Matrix4().toArray(),
  };
  // Builds the expected matrix with `x` as the scale of both x and y, while z stays 2. A scale of
  // -2 on x and y equals a half turn about z, which is what the orientation [0, 0, 1, 0] gives in
  // version 1; without a version the expected scale is positive. Elements are compared
  // approximately because of rounding.
  const placed = (x: number) =>
    new Matrix4()
      .makeScale(x, x, 2)
      .setPosition(0, 0, 10)
      .toArray()
      .map((value) => expect.closeTo(value));
  // The flat bevel members of older records. Version 2 turns them into `bevelSettings` and resets
  // the contour offset to 0; version 3 is expected to ignore them and keep the offset of 3.
  const oldBevel = {
    bevelEnabled: true,
    bevelSize: 1,
    bevelSegments: 2,
    bevelThickness: 3,
    contourOffset: 3,
  };
  const bevelSettings = { size: 1, segments: 2, thickness: 3 };

  // The last row holds out-of-range values: font size 0 reads as 100, text height 7 as 0, and 0
  // curve segments as 1. Whatever version goes in, version 5 is written.
  it.each([
    [placement, { matrix: placed(2), fontSize: 100, textAlign: "CENTER", text: "Hi" }],
    [{ ...placement, version: 1 }, { matrix: placed(-2) }],
    [
      { ...placement, ...oldBevel, version: 2 },
      { matrix: placement.matrix, bevelSettings, contourOffset: 0 },
    ],
    [{ ...oldBevel, version: 2, bevelEnabled: false }, { bevelSettings: null }],
    [
      { ...oldBevel, version: 3 },
      { bevelSettings: null, contourOffset: 3 },
    ],
    [
      { version: 4, bevelSettings, textHeight: "UPPERCASE" },
      { bevelSettings, textHeight: 2 },
    ],
    [
      { version: 5, fontSize: 0, textHeight: 7, curveSegments: 0 },
      { fontSize: 100, textHeight: 0, curveSegments: 1 },
    ],
  ])("reads %j, also inside an array", (record, expected) => {
    // Settings may be stored bare or as the single element of an array, and both must read the
    // same.
    for (const settings of [{ text: "Hi", ...record }, [{ text: "Hi", ...record }]]) {
      const { node } = writeNode(readNode<Text3D>(objectNode("TEXT3D", { settings })));
      // The null comes first in the spread, so a written value wins and an omitted `bevelSettings`
      // counts as null.
      expect({ bevelSettings: null, ...node.settings }).toMatchObject({ ...expected, version: 5 });
    }
  });

  it("takes a font by its URL, and does without a missing binary", () => {
    // A promise that never settles keeps the font request pending, so the test needs no network
    // and sees the font before it has loaded.
    vi.spyOn(globalThis, "fetch").mockReturnValue(new Promise(() => {}));
    const read = (settings: object) =>
      readNode<Text3D>(objectNode("TEXT3D", { settings, binaryDependencies: ["gone"] })).getFont();
    expect(read({ fontPath: "/a.ttf", fontFamily: "A" })?.getUrl()).toBe("/a.ttf");
    expect(read({ fontDependencyIdx: 0 })).toBeNull();
  });
});

it("reads an SVG object without its file", () => {
  // Values that can't survive: the empty offset type falls back to "visibility", 50 segments come
  // back as 30, and the resolution is lost because it lives on the shape data, which is missing
  // here.
  const settings = {
    shapesSettings: { offset: 2, offsetType: "", segments: 50, depth: 3, textureResolution: 512 },
  };
  const { node } = writeNode(
    readNode<SVGObject>(objectNode("SVG_OBJECT", { settings, binaryDependencies: ["gone"] })),
  );
  expect(node.settings.shapesSettings).toEqual({
    offset: 2,
    offsetType: "visibility",
    segments: 30,
    depth: 3,
    textureResolution: -1,
  });
  // The lost file's name must not be listed again, since there is no binary to go with it.
  expect(node.binaryDependencies).toEqual([]);
});

it("lists a clipping plane's active material first", () => {
  const [plane, a, b] = [new ClippingPlane(), new MaterialPBR("a"), new MaterialPBR("b")];
  for (const material of [a, b]) plane.addMaterialToList(null, material, true);
  plane.setActiveMaterial(null, b);
  const { node } = writeNode(plane);
  // The active material b takes dependency 0, yet the list keeps its own order through indices:
  // [1, 0] into ["b", "a"] gives a, then b.
  expect([node.nodeDependencies, node.settings]).toEqual([
    ["b", "a"],
    { targetSelection: -1, useTargetMaterial: false, material: 0, materialList: [1, 0] },
  ]);
  // The empty references still make `readNode` run the second pass. A target of -1 must then come
  // back as null.
  const read = readNode<ClippingPlane>(node, { dependencies: [b, a], references: [] });
  expect([read.getMaterialList(), read.getActiveMaterial(), read.getTargetSelection()]).toEqual([
    [a, b],
    b,
    null,
  ]);
});

describe("splat binary", () => {
  const one = allocateSplats(1);
  one.positions.set([1, 2, 3]);
  one.rotations.set([1, 0, 0, 0]);
  one.colors.set([255, 128, 0, 255]);
  // Overwrites bytes from `offset` on. Outside the given values the lookup yields undefined and
  // the packed byte stays; `??` lets a 0 through as a real value.
  const patched = (offset: number, ...values: number[]) =>
    packSplatBinary(one).map((byte, i) => values[i - offset] ?? byte);

  // The hashes pin the format byte for byte, so a change in layout fails here even if packing and
  // unpacking still agree with each other.
  it("has exact bytes, and is read from any offset", async () => {
    expect(await computeHash(packSplatBinary(one))).toBe("c1a72b5f41692895b774b34d704d4208bdefc7d8");
    expect(await computeHash(packSplatBinary(allocateSplats(0)))).toBe(
      "63737c8214f077ed5f36c526c2c647554871cc6a",
    );
    // The view starts at offset 1, which isn't a multiple of four, and the 9 on either side would
    // show up if the view's bounds were ignored.
    expect(unpackSplatBinary(Uint8Array.of(9, ...packSplatBinary(one), 9).subarray(1))).toEqual(one);
    // Byte 12 is the band count. Three bands without any coefficients are accepted, and no
    // coefficient array appears.
    expect(unpackSplatBinary(patched(12, 3))).toEqual({ ...one, shBands: 3 });
  });

  // One splat packs to 16 + 44 = 60 bytes. The bytes 0, 0, 0, 1 read as 0x1000000 because the
  // lowest byte comes first, and four times 255 gives the largest 32-bit count.
  it.each([
    [
      patched(0, 0, 0, 0, 1),
      "Invalid Gaussian Splat binary: expected magic GSPL (0x4c505347), got 0x1000000",
    ],
    [patched(4, 2), "Unsupported Gaussian Splat binary version: 2"],
    [patched(8, 255, 255, 255, 255), "60 bytes can't hold 4294967295 splats"],
    [new Uint8Array(15), "can't hold a header"],
  ])("refuses damaged bytes %#", (bytes, message) => expect(() => unpackSplatBinary(bytes)).toThrow(message));
});

describe("CAD object", () => {
  // The shape text comes from the CAD file and the size from the mesh, so the pair tells which of
  // the two binaries arrived where.
  const describeCad = (object: NurbsObject) => ({
    shape: object.getFileContent().data && new TextDecoder().decode(object.getFileContent().data!),
    size: object.getLocalSize().x,
  });
  const { size } = describeCad(makeCadObject());
  // Replaces meshing with a stub, so a test can see whether it was asked for while the size stays
  // that of the stored mesh.
  const spyOnMeshing = () => vi.spyOn(NurbsObject.prototype, "updateGeometry").mockImplementation(() => {});

  it.each([
    [undefined, -1],
    [2, -1],
    [3, 2],
    [4, 2],
  ])("reads version %s, whose mesh may point at the shape", async (version, subshapes) => {
    const meshing = spyOnMeshing();
    const saved = writeNode(makeCadObject());
    Object.assign(saved.node.settings, { version, fileHash: "stored" });
    // Points the mesh at the shape's binary. The size must still match, so this index can't be
    // what finds the mesh.
    saved.node.primitives[0].geometry.binNodeDependencyIdx = 0;
    const binaries = await getBytes(saved);
    const object = readNode<NurbsObject>(saved.node, { binaries });
    expect([
      describeCad(object),
      object.getFileContent().subshapes,
      object.settings.linearDeflection,
    ]).toEqual([{ shape: "shape", size }, subshapes, 0.5]);
    // Only version 4 keeps the stored hash; for the older ones it is computed from the shape's
    // bytes.
    expect(object.getFileHash()).toBe(version === 4 ? "stored" : await computeHash(binaries[0]!));
    expect(meshing).not.toHaveBeenCalled();
    expect(() => readNode(saved.node, { binaries: [...binaries, binaries[0]] })).toThrow(
      "unexpected binaries",
    );
  });

  it("reads nothing of version 1", () => {
    const object = readNode<NurbsObject>(
      objectNode("NURBS_OBJECT", { translation: [1, 2, 3], settings: { version: 1 } }),
    );
    // Neither the name "Thing" nor the translation is taken over, although the node has both.
    expect([object.getName(), object.getPosition()]).toEqual(["", new Vector3()]);
  });

  // Without the shape, the stored mesh still gives the size and nothing is meshed. Without the
  // mesh, meshing is requested from the shape, and the size is 0 only because the stub does
  // nothing.
  it.each([
    ["shape", 0, { shape: null, size }, false],
    ["mesh", 1, { shape: "shape", size: 0 }, true],
  ])("never mixes up its binaries when the %s is lost", async (_, lost, expected, isMeshed) => {
    const meshing = spyOnMeshing();
    vi.spyOn(console, "error").mockImplementation(() => {});
    const source = new TestProject();
    source.add(makeCadObject(), "Part");
    let project = await TestProject.open(
      await source.pack(({ nodes, binaries }) => {
        // Removes the binary but leaves its name in the node, as when a file is lost from a saved
        // project.
        const name = nodes.find((node) => node.name === "Part")!.binaryDependencies[lost];
        binaries.splice(
          binaries.findIndex((binary) => binary.name === name),
          1,
        );
      }),
    );
    expect([describeCad(project.get("Part")), meshing.mock.calls.length > 0]).toEqual([expected, isMeshed]);
    // Saving again in the damaged state must not shift the remaining binary into the other's
    // place, and the hash must outlive a lost shape.
    project = await TestProject.open(await project.pack());
    expect(describeCad(project.get("Part"))).toEqual(expected);
    expect(project.get<NurbsObject>("Part").getFileHash()).toBe(
      source.get<NurbsObject>("Part").getFileHash(),
    );
  });
});
