/*
 * Builds the objects that fill the wall, from primitives and imported files to modifiers, lights
 * and materials, and supplies basic shapes to `cast.ts` too. Small helpers such as `solid` and
 * `block` combine geometry, settings and paint, and the functions between them and
 * `createExhibits` set up the cases that take more than that. `createExhibits` loads the files,
 * calls the helpers and returns a record whose order decides the cells. Sizes can be chosen
 * freely, as `mount` scales each exhibit to its cell.
 */
import stepUrl from "occt-import-js/test/testfiles/rounded-cube/rounded-cube.step?url";
import { Color, Matrix4, Vector2 } from "../../engine/core/math";
import { createBox } from "../../engine/geometry/builders/box";
import { UV_TYPE } from "../../engine/geometry/geometry";
import type { QeltBufferGeometry } from "../../engine/geometry/triangleArrays/bufferGeometry";
import { ImportManager } from "../../engine/import/importManager";
import { GeometryUV1Data } from "../../engine/library/collections/geometryUV1Data";
import type { SceneLibrary } from "../../engine/library/sceneLibrary";
import { TestProject } from "../../engine/loading/testing/testProject";
import type { MaterialPBR } from "../../engine/materials/materialPbr";
import { Bevel } from "../../engine/modifiers/bevel/bevel";
import { GridCloner } from "../../engine/modifiers/cloners/gridCloner";
import { LinearCloner } from "../../engine/modifiers/cloners/linearCloner";
import { ObjectCloner } from "../../engine/modifiers/cloners/objectCloner";
import { RadialCloner } from "../../engine/modifiers/cloners/radialCloner";
import { Randomize } from "../../engine/modifiers/cloners/randomize";
import { Bend } from "../../engine/modifiers/deformers/bend";
import { Noise } from "../../engine/modifiers/deformers/noise";
import type { SimpleDeform } from "../../engine/modifiers/deformers/simpleDeform";
import { Skew } from "../../engine/modifiers/deformers/skew";
import { SpherifyPlugin } from "../../engine/modifiers/deformers/spherifyPlugin";
import { Stretch } from "../../engine/modifiers/deformers/stretch";
import { Taper } from "../../engine/modifiers/deformers/taper";
import { Twist } from "../../engine/modifiers/deformers/twist";
import { BooleanOperator } from "../../engine/modifiers/mesh/boolean/booleanOperator";
import { Simplify } from "../../engine/modifiers/mesh/simplify/simplify";
import { SmoothNormals } from "../../engine/modifiers/mesh/smoothNormals";
import { SubdivisionSurface } from "../../engine/modifiers/mesh/subdivisionSurface";
import { Symmetry } from "../../engine/modifiers/mesh/symmetry/symmetry";
import { wrap } from "../../engine/modifiers/testing/testModifiers";
import { NurbsObject } from "../../engine/objects/cad/nurbsObject";
import { ClippingPlane } from "../../engine/objects/clipping/clippingPlane";
import { Hotspot } from "../../engine/objects/hotspot/hotspot";
import { Decal } from "../../engine/objects/primitives/decals/decal";
import { PrimitiveBox } from "../../engine/objects/primitives/primitiveBox";
import { PrimitiveCapsule } from "../../engine/objects/primitives/primitiveCapsule";
import { PrimitiveCirclePlane } from "../../engine/objects/primitives/primitiveCirclePlane";
import { PrimitiveCone } from "../../engine/objects/primitives/primitiveCone";
import { PrimitiveCylinder } from "../../engine/objects/primitives/primitiveCylinder";
import { PrimitiveInfinitePlane } from "../../engine/objects/primitives/primitiveInfinitePlane";
import { PrimitivePolyhedron } from "../../engine/objects/primitives/primitivePolyhedron";
import { PrimitiveShadowPlane } from "../../engine/objects/primitives/primitiveShadowPlane";
import { PrimitiveSphere } from "../../engine/objects/primitives/primitiveSphere";
import { PrimitiveSquarePlane } from "../../engine/objects/primitives/primitiveSquarePlane";
import { PrimitiveTorus } from "../../engine/objects/primitives/primitiveTorus";
import { PrimitiveTube } from "../../engine/objects/primitives/primitiveTube";
import { GaussianSplatObject } from "../../engine/objects/splats/gaussianSplatObject";
import { allocateSplats } from "../../engine/objects/splats/splatData";
import { SVGObject } from "../../engine/objects/svg/svgObject";
import { SVGShapes } from "../../engine/objects/svg/svgShapes";
import { PointLight } from "../../engine/scene/lights/pointLight";
import { RectangleLight } from "../../engine/scene/lights/rectangleLight";
import { SpotLight } from "../../engine/scene/lights/spotLight";
import { BoneObject } from "../../engine/scene/meshes/boneObject";
import { BufferObject } from "../../engine/scene/meshes/bufferObject";
import { SkinJoint } from "../../engine/scene/meshes/skinJoint";
import type { Plugin } from "../../engine/scene/plugin/plugin";
import { createTextureFromFile } from "../../engine/textures/createTextureFromFile";
import { LinearGradientTexture } from "../../engine/textures/gradients/linearGradientTexture";
import { RadialGradientTexture } from "../../engine/textures/gradients/radialGradientTexture";
import type { QeltTexture } from "../../engine/textures/qeltTexture";
import { FigmaFrameTexture } from "../../engine/textures/still/figmaFrameTexture";
import { readTestFile } from "../../engine/textures/testing/testFile";
import { type Point, vector } from "../../sampleProjects/kit/curves";
import { glass, glowing, material, matte, metal, satin } from "../../sampleProjects/kit/materials";
import { at, group, lettering, nest, painted, rgb } from "../../sampleProjects/kit/objects";
import { SPLAT_COUNT } from "./grid";

/**
 * ORANGE is the default paint of the helpers below, so a change to it shows across the wall and in
 * the cast.
 */
const ORANGE = satin("Orange", "#f0761e");
const BLUE = satin("Blue", "#2f6fe0");
const GREY = matte("Grey", "#909090");

/**
 * Under the even-odd rule the inner triangle cuts a hole into the outer one, so the extrusion has
 * to handle a hole as well as two separate shapes.
 */
const DRAWING = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">
  <path fill="#d22" fill-rule="evenodd" d="M50 0 100 90H0ZM50 40 65 70H35Z"/><circle cx="82" cy="18" r="16" fill="#2a5"/></svg>`;

/**
 * Passes no children to `wrap`, which leaves only the settings to apply, and hands `painted` the
 * object's own name so that the painting doesn't rename it.
 */
export function solid<Kind extends Plugin>(
  object: Kind,
  settings: Partial<Kind["settings"]> = {},
  paint = ORANGE,
): Kind {
  return painted(wrap(object, [], settings), object.getName(), paint);
}

/** A mesh around the origin. */
export function block(size: Point, paint = ORANGE, segments = 1) {
  const counts = { widthSegments: segments, heightSegments: segments, depthSegments: segments };
  const geometry = createBox({ width: 1, height: 1, depth: 1, createUVs: true, ...counts });
  // Scales the vertices and not the object, so the size lies in the geometry and the object's own
  // scale stays free.
  geometry.applyMatrix(new Matrix4().makeScale(...size));
  return painted(new BufferObject(geometry), "Block", paint) as BufferObject & {
    geometry: QeltBufferGeometry;
  };
}

export const cube = (size = 100, paint = ORANGE) => block([size, size, size], paint);

/** Around the origin. */
export function ball(sphereRadius = 50, paint = ORANGE, segments = 16): PrimitiveSphere {
  // Half as many segments run from pole to pole as around, so 16 gives 16 by 8; odd numbers would
  // give a fraction.
  const settings = { sphereRadius, sphereWidthSegments: segments, sphereHeightSegments: segments / 2 };
  // The primitive stands on its origin, so lowering it by the radius brings its centre there.
  return at(solid(new PrimitiveSphere(), settings, paint), [0, 0, -sphereRadius]);
}

const ring = (segments = 24) =>
  solid(new PrimitiveTorus(), { torusRingSegments: segments, torusTubeSegments: segments / 2 });

export async function readTexture(name: string): Promise<QeltTexture> {
  const texture = await createTextureFromFile(
    await readTestFile(name, name.endsWith(".mp4") ? "video/mp4" : ""),
    name,
  );
  if (!texture) throw new Error(`${name} is no texture`);
  return texture;
}

/**
 * The template type allows just four slot names, and each call makes a new material, so a texture
 * set for one exhibit doesn't show up on another.
 */
function textured(
  name: string,
  slot: `${"color" | "normal" | "opacity" | "lightmap"}Config`,
  texture: QeltTexture,
): MaterialPBR {
  const paper = matte(name, "#c0c0c0");
  paper[slot].texture = texture;
  return paper;
}

export const printed = (texture: QeltTexture) => textured("Print", "colorConfig", texture);

/**
 * The plane lies flat at first; a quarter turn about x stands it up, with its upper side towards
 * the front camera at negative y.
 */
export const poster = (paper: MaterialPBR) =>
  at(solid(new PrimitiveSquarePlane(), { roundnessRadius: 0 }, paper), [0, 0, 0], [90, 0, 0]);

function deformed<Kind extends SimpleDeform>(
  deformer: Kind,
  settings: Partial<Kind["settings"]>,
  size: Point,
): Kind {
  // Six segments per side give the deformer vertices to move between the corners. The deformer is
  // returned rather than the result of `resetBBox`, so the chain ends here.
  wrap(deformer, block(size, ORANGE, 6), settings).resetBBox();
  return deformer;
}

function combined(operation: "Union" | "Intersection" | "Subtract"): BooleanOperator {
  const tool = at(ball(55, BLUE), [30, -30, -25]);
  // The union, intersection or subtraction is set for the child and not for the operator as a
  // whole, so it goes by the tool's id once the tool is a child.
  const operator = wrap(new BooleanOperator(), [tool, cube()], { separateByMaterial: true });
  operator.refreshChildrenOperator(tool.databaseId, operation);
  return operator;
}

/** A grey tile under a red lamp. */
function lit(light: PointLight | SpotLight | RectangleLight, settings: object): Plugin {
  Object.assign(light.settings, { color: rgb("#ff2000"), ...settings });
  return group("Lit tile", block([130, 130, 4], GREY), at(light, [0, 0, 40]));
}

function bentArm(): Plugin {
  const arm = block([40, 40, 160], ORANGE, 2);
  const { geometry } = arm;
  // Skinning takes four joints and four weights per vertex. The object with only a length serves
  // `from` as an array of that many empty places.
  const perCorner = { length: 4 * geometry.getVerticesLength() };
  // Slot i belongs to vertex i / 4, whose z lies at 3 * (i / 4) + 2, written as 0.75 * i + 2: slot
  // 8 is vertex 2 with its z at 8. The arm's vertices have z -80, 0 and 80, so only the top ones
  // follow joint 1; the limit of 1 keeps the middle ring, at 0, with joint 0 despite rounding.
  geometry.joints = Uint16Array.from(perCorner, (_, i) =>
    Number(i % 4 === 0 && geometry.vertices[0.75 * i + 2] > 1),
  );
  // The first slot has the full weight and the other three none, so the weights of each vertex add
  // up to 1.
  geometry.jointWeights = Float32Array.from(perCorner, (_, i) => Number(i % 4 === 0));
  // The second bone is turned by 50 degrees and nested in the first, which is what bends the upper
  // half.
  const bones = [new BoneObject(), at(new BoneObject(), [0, 0, 0], [0, 50, 0])];
  // The numbers in `joints` are positions in this list, so the order of the bones must not change.
  arm.skinJoints = bones.map((bone, i) => new SkinJoint(`Joint ${i}`, bone, new Matrix4()));
  return group("Arm", arm, nest(bones[0], bones[1]));
}

function morphed(): Plugin {
  const mesh = cube();
  const { vertices } = mesh.geometry;
  // The positions are offsets. For a vertex with z above 0, x and y get their own negative, which
  // at full weight would draw the top into a point; all other values stay 0. `i - (i % 3) + 2`
  // finds the z of the vertex that value i belongs to.
  mesh.geometry.morphTargets = [
    { positions: vertices.map((value, i) => (i % 3 < 2 && vertices[i - (i % 3) + 2] > 0 ? -value : 0)) },
  ];
  // At 0.7 a top corner at 50 moves by -35 to 15, so the cube becomes a blunt pyramid.
  mesh.morphWeights = [0.7];
  return mesh;
}

function mirrored(): Plugin {
  // An upright cone looks the same when mirrored in x; the tilt of 60 degrees makes the mirroring
  // visible.
  const cone = at(
    solid(new PrimitiveCone(), { coneRadiusSegments: 12, roundnessEnabled: false }),
    [0, 0, 0],
    [0, 60, 0],
  );
  const mirror = group("Mirror", cone);
  // A negative scale reverses the winding of the triangles, so this shows whether their front
  // sides are still drawn.
  mirror.setScale(vector([-1, 1, 1]));
  return mirror;
}

/** Its second UV set shows the light map on every face. */
function baked(library: SceneLibrary, lightMap: QeltTexture): Plugin {
  const paint = textured("Baked", "lightmapConfig", lightMap);
  const mesh = cube(100, paint);
  // The second UV set is a copy of the first, so the two can change independently. If the first
  // set is missing, null is passed.
  library.uv1Library.add(
    new GeometryUV1Data(paint, mesh, "", mesh.geometry.uvs.get(UV_TYPE.TEXCOORD0)?.slice() ?? null),
  );
  return mesh;
}

function cutOpen(): Plugin {
  const target = ball();
  const plane = at(solid(new ClippingPlane(), { targetSelection: target }, BLUE), [0, 0, 10]);
  return group("Cut", target, plane);
}

function stickered(paper: MaterialPBR): Plugin {
  const target = ball();
  // The sticker stands upright at y -50, where the ball of radius 50 comes closest to the front
  // camera.
  const sticker = at(
    solid(new PrimitiveSquarePlane(), { width: 60, depth: 60, decalOffset: 5 }, paper),
    [0, -50, 0],
    [90, 0, 0],
  );
  const both = group("Sticker", target, sticker);
  sticker.decal = new Decal(sticker, null, null, target);
  return both;
}

/** A ring in the colours of the rainbow. */
function splats(): GaussianSplatObject {
  const data = allocateSplats(SPLAT_COUNT);
  // The scales are logarithms, so this value means a size of 6.
  data.scales.fill(Math.log(6));
  for (let i = 0; i < SPLAT_COUNT; i++) {
    // A quarter of the way through, the angle is 90 degrees, which puts the splat at the top, x 0
    // and z 50, with the hue 0.25.
    const angle = (2 * Math.PI * i) / SPLAT_COUNT;
    const color = new Color().setHSL(i / SPLAT_COUNT, 1, 0.5);
    data.positions.set([50 * Math.cos(angle), 0, 50 * Math.sin(angle)], 3 * i);
    // Colours take four numbers from 0 to 255, with 255 as full opacity, while positions take
    // three per splat; hence the different offsets.
    data.colors.set([...color.multiplyScalar(255), 255], 4 * i);
    // A unit quaternion with its real part first, which means no rotation.
    data.rotations[4 * i] = 1;
  }
  const cloud = new GaussianSplatObject();
  cloud.setSplatData(data);
  return cloud;
}

async function importCad(target: SceneLibrary): Promise<Plugin> {
  // The import goes into a project of its own, so the other nodes of the STEP file stay out of the
  // target.
  const { loader, library } = new TestProject();
  await new ImportManager(loader, library).import([
    new File([await (await fetch(stepUrl)).blob()], "part.step"),
  ]);
  const part = library.getAllRecursive().find((object) => object instanceof NurbsObject);
  if (!part) throw new Error("The STEP file holds no shape");
  await part.waitForFirstMesh();
  target.expHelper.bindInterpreter(); // the other library has taken it over
  // A copy is returned, because the part itself still belongs to the other library.
  return painted(part.clone(), "Part", ORANGE);
}

/** A ball in front of a bar, which shows through it. */
const finished = (paint: MaterialPBR) =>
  group("Ball and bar", ball(50, paint, 24), at(block([130, 10, 24], BLUE), [-25, 55, -25]));

/**
 * What the wall shows, by name. Those named after a retired type are turned into nodes of that type when the project is
 * saved: see `retiredNodes.ts`.
 */
export async function createExhibits(library: SceneLibrary): Promise<Record<string, Plugin>> {
  const image = await readTexture("quadrants.png");
  const frame = new FigmaFrameTexture("https://design.test/frame").refreshBlob(
    await readTestFile("quadrants.jpg"),
  );
  const round = { roundnessRadiusSegments: 2 };
  // A function, since the grid is used twice and a node can have only one parent.
  const grid = () =>
    wrap(new GridCloner(), cube(30), { count: vector([2, 2, 2]), stepOffset: vector([55, 55, 55]) });
  const spike = solid(new PrimitiveCone(), {
    coneRadiusBottom: 12,
    coneHeight: 45,
    coneRadiusSegments: 6,
    roundnessEnabled: false,
  });
  const veil = satin("Veil", "#e02020");
  veil.opacityExp.input = "50";
  const embossed = textured("Embossed", "normalConfig", image);
  embossed.normalScaleExp.input = "100";

  // The order of the entries decides their cells: one inserted in the middle moves all that
  // follow, and the reference pictures with them. The blank lines mark groups of ten.
  return {
    Box: solid(new PrimitiveBox(), { ...round, boxDimensions: vector([120, 80, 60]), roundnessRadius: 12 }),
    Sphere: ball(50, ORANGE, 32),
    Cylinder: solid(new PrimitiveCylinder(), { ...round, cylinderRadius: 35, cylinderRadiusSegments: 24 }),
    Tube: solid(new PrimitiveTube(), { ...round, tubeHeight: 50, tubeRadiusSegments: 24 }),
    Cone: solid(new PrimitiveCone(), { ...round, coneHeight: 130, coneRadiusSegments: 24 }),
    Polyhedron: solid(new PrimitivePolyhedron(), { polyhedronDetail: 0 }),
    Torus: ring(),
    Capsule: solid(new PrimitiveCapsule(), { capsuleRadius: 40 }),
    "Square plane": solid(new PrimitiveSquarePlane(), { depth: 70, roundnessRadius: 20 }),
    "Circle plane": solid(new PrimitiveCirclePlane(), { radiusSegments: 24 }),

    "Infinite plane": solid(new PrimitiveInfinitePlane(), { backdropDimensions: vector([120, 100, 80]) }),
    "Shadow plane": group(
      "Shadow",
      wrap(new PrimitiveShadowPlane(), [], { width: 150, depth: 150 }),
      at(cube(60), [-30, -35, 35]),
    ),
    Decal: stickered(printed(image)),
    // biome-ignore lint/suspicious/noTemplateCurlyInString: a formula of the project
    Text: lettering("${XLOOKUP(prices, 'lamp', 'A', 'B')}€", ORANGE, { amount: 10, curveSegments: 3 }),
    Drawing: at(
      wrap(new SVGObject(), [], {
        data: new SVGShapes(new Blob([DRAWING]), "Logo"),
        depth: 10,
        curveSegments: 6,
      }),
      [0, 0, 0],
      [90, 0, 0],
    ),
    "CAD part": await importCad(library),
    Splats: splats(),
    "Clipping plane": cutOpen(),
    Skin: bentArm(),
    "Morph target": morphed(),

    Twist: deformed(new Twist(), { angle: 120 }, [90, 30, 160]),
    Bend: deformed(new Bend(), { angle: 120 }, [40, 50, 160]),
    Taper: deformed(new Taper(), { strength: 0.7, curvature: 1 }, [100, 100, 140]),
    Skew: deformed(new Skew(), { strength: 1, curvature: 1 }, [60, 60, 140]),
    Stretch: deformed(new Stretch(), { factor: -0.4 }, [100, 100, 160]),
    Spherify: deformed(new SpherifyPlugin(), { strength: 0.8 }, [100, 100, 100]),
    Noise: deformed(
      new Noise(),
      { scale: vector([60, 60, 60]), amount: vector([12, 12, 12]) },
      [100, 100, 100],
    ),
    Randomize: wrap(new Randomize(), grid(), { seed: 7, positionIntervals: vector([20, 20, 20]) }),
    "Linear cloner": wrap(new LinearCloner(), block([70, 25, 8]), {
      count: 5,
      stepOffset: vector([0, 20, 22]),
    }),
    "Radial cloner": wrap(new RadialCloner(), block([60, 14, 40]), { count: 7, keepPositions: false }),

    "Grid cloner": grid(),
    "Object cloner": wrap(new ObjectCloner(), [cube(60, BLUE), spike], { vertices: false, faces: true }),
    Symmetry: wrap(new Symmetry(), at(ring(), [-35, 0, 0], [0, 50, 0]), { cutAndMerge: true }),
    Simplify: wrap(new Simplify(), ring(32), { numOfVertices: 0.95 }),
    Subdivision: wrap(new SubdivisionSurface(), cube(), { level: 2 }),
    "Smooth normals": wrap(new SmoothNormals(), ball(50, ORANGE, 8), { angle: 0 }),
    Bevel: wrap(new Bevel(), cube(), { amount: 22, segments: 0 }),
    Boolean: combined("Subtract"),
    BOOLEAN_UNION: combined("Union"),
    BOOLEAN_INTERSECT: combined("Intersection"),

    BOOLEAN_SUBTRACT: combined("Subtract"),
    LINE_OBJECT: block([120, 40, 80]),
    UV_PROJECTION: group("Projection", ball(50, printed(image))),
    IMAGE_PLANE: poster(printed(image)),
    "Point light": lit(new PointLight(), { intensity: 0.4, radius: 8 }),
    "Spot light": lit(new SpotLight(), { intensity: 1 }),
    "Rectangle light": lit(new RectangleLight(), { intensity: 0.5, size: new Vector2(80, 12) }),
    Hotspot: group("Marked", cube(), at(new Hotspot(), [0, -55, 0])),
    "Light map": baked(library, image),
    "Normal map": poster(embossed),

    Image: poster(printed(image)),
    "Design frame": poster(printed(frame)),
    "SVG image": poster(printed(await readTexture("quadrants.svg"))),
    "HDR image": poster(printed(await readTexture("gradient.hdr"))),
    "Linear gradient": poster(printed(new LinearGradientTexture())),
    "Radial gradient": poster(printed(new RadialGradientTexture())),
    Metal: finished(metal("Gold", "#e6c185")),
    Glass: finished(glass("Glass", "#b0ffc0", 30)),
    Transparent: finished(veil),
    Emission: finished(glowing(matte("Glow", "#000000"), "#ffe000", 100)),

    "Clear coat": finished(material("Coat", "#801010", { roughness: 80, clearcoat: 1 })),
    Subsurface: finished(Object.assign(matte("Wax", "#e8b090"), { subsurface: 1 })),
    "Opacity map": poster(Object.assign(textured("Lace", "opacityConfig", image), { opacityFromRGB: true })),
    Mirrored: mirrored(),
  };
}
