/*
 * Turns a short description of solids, finishes and a camera into the nodes and scene record of a
 * stored project. Nodes are added in the order of their dependencies: a texture before its
 * material, and the materials before the solids that wear them. Each added node gives back its id,
 * and the scene record finally lists these ids and refers to children and camera by their position
 * in that list. Two lights and an environment are added to every scene.
 */
import { namedId } from "../../../../localPlatform/sample/namedId";
import type { SharedProjectNode, SharedProjectPayload } from "../../../../shared/qelt3/fromSharedProject";
import { combine, type Quaternion, type Solid, turn, UNSCALED, UNTURNED, type Vector } from "./solids";

/** A scene whose nodes are written here by hand, to show that the loader reads more than our own writer's output. */
export interface HandWrittenScene {
  readonly background: string;
  /**
   * The two points must differ, since the direction between them is divided by its length.
   */
  readonly camera: { readonly from: Vector; readonly to: Vector; readonly fov: number };
  readonly materials: Readonly<Record<string, Finish>>;
  /**
   * The material of each solid must be a key of the materials above, or building throws.
   */
  readonly solids: readonly Solid[];
}

export interface Finish {
  /**
   * Written as # and six hex digits, as rgb expects.
   */
  readonly color: string;
  /** Percent. */
  readonly roughness: number;
  /**
   * Metalness and emission count as 0 when left out.
   */
  readonly metalness?: number;
  readonly emission?: number;
  /** The name of an image laid over the colour. */
  readonly texture?: string;
}

/** Turns what looks along its -z axis with +y up so that it looks from one point at another, upright. */
function lookFrom(from: Vector, to: Vector): { orientation: Quaternion; distance: number } {
  const [x, y, z] = [to[0] - from[0], to[1] - from[1], to[2] - from[2]];
  const distance = Math.hypot(x, y, z);
  const degrees = 180 / Math.PI;
  // With z up, a pitch of 0 needs a quarter turn about x, which takes -z to +y; the turn about z
  // then swings +y to the target. The key light at (-300, -280, 360) aims at (0, 0, 60), a step of
  // (300, 280, -300) and about 508 long. Its yaw is about -47 degrees and its pitch about -36, so
  // it turns 54 about x. Straight up or down, the yaw is 0.
  const yaw = Math.atan2(-x, y) * degrees;
  const pitch = Math.asin(z / distance) * degrees;
  return { orientation: combine(turn("z", yaw), turn("x", 90 + pitch)), distance };
}

/**
 * Skips the # and reads two digits per channel, so "#ff8000" gives 1, about 0.5 and 0. A short
 * form such as "#fff" would leave nothing for the last channel and give NaN.
 */
const rgb = (hex: string): number[] =>
  [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16) / 255);

/** The record that every object of a scene starts with. */
function objectData(type: string, name: string, at: Vector, rotation: Quaternion, scale = UNSCALED) {
  // Position and scale are written as strings, so -300 becomes "-300". Callers spread this record
  // first, so that their own keys replace the ones here, as the scene does with its list of
  // children.
  return {
    type,
    name,
    visible: true,
    locked: false,
    turnedOn: true,
    translation: at.map(String),
    rotation,
    rotationType: "quaternion",
    scale: scale.map(String),
    comments: [],
    uvMapping: null,
    childrenDependencyIndices: [] as number[],
    primitives: [],
  };
}

function materialData(name: string, finish: Finish, textureId: string | undefined) {
  // Under a texture the base colour is white, so that it doesn't tint the image. The finish's own
  // colour is then used only for the emission.
  const color = finish.texture ? "#ffffff" : finish.color;
  // The image index 0 in the texture settings is a position in nodeDependencies, whose only entry
  // is the texture's id. Without a texture, both the settings and the entry are absent.
  return {
    type: 4,
    name,
    opacity: "100",
    pbrMaterial: {
      version: 4,
      globalTextureMapping: { repeatX: "1", repeatY: "1", offsetX: "0", offsetY: "0", rotation: "0" },
      metallicFactor: String(finish.metalness ?? 0),
      reflectivityFactor: 0.04,
      roughnessFactor: String(finish.roughness),
      occlusionFactor: 0,
      emissionFactor: String(finish.emission ?? 0),
      alphaMode: 0,
      alphaCutoff: 0.5,
      doubleSided: false,
      normalFactor: "0",
      lightmapStrength: 1,
      lightmapEnabled: false,
      opacityFromRGB: false,
      baseColorFactor: rgb(color),
      baseColorFactorInput: color,
      emissionColor: rgb(finish.color),
      emissionColorInput: finish.color,
      refract: 0,
      IOR: 1.333,
      refractAbsorptionDepth: 10,
      refractAbsorptionColor: [1, 1, 1],
      thicknessIntensity: 10,
      subsurface: 0,
      subsurfaceRadius: 10,
      subsurfaceColor: [1, 1, 1],
      subsurfaceColorInput: "#ffffff",
      clearcoat: 0,
      clearcoatReflectivity: 0.04,
      clearcoatRoughness: 0.2,
      clearcoatTint: [1, 1, 1],
      iridescenceIntensity: 0,
      heightScale: 1,
      heightBias: 0,
      shadowCatcher: false,
      ...(textureId && {
        baseColorTextureConfig: {
          version: 2,
          imageDependencyIdx: 0,
          wrapping: 0,
          uv: "texCoords",
          mapping: {
            repeatX: "1",
            repeatY: "1",
            offsetX: "0",
            offsetY: "0",
            rotation: "0",
            objectFit: "cover",
          },
          postprocessing: { hue: 0, saturation: 1, brightness: 1, contrast: 1, invert: false },
        },
      }),
    },
    nodeDependencies: textureId ? [textureId] : [],
  };
}

function softbox(name: string, from: Vector, size: readonly [number, number], intensity: number, id: string) {
  // Each light is aimed at a point 60 above the origin, and its distance to that point becomes the
  // target distance.
  const { orientation, distance } = lookFrom(from, [0, 0, 60]);
  return {
    ...objectData("RECTANGLE_LIGHT", name, from, orientation),
    settings: {
      version: 1,
      common: { renderLightGeometry: false, dynamic: false, useAO: false },
      settingsId: id,
      targetDistance: distance,
      size: size.map(String),
      color: [1, 1, 1],
      intensity: String(intensity),
      maxDistance: 10000,
      falloffOffset: 1,
      shadow: { __version: 2, casting: true },
    },
  };
}

function cameraData({ from, to, fov }: HandWrittenScene["camera"]) {
  const { orientation, distance } = lookFrom(from, to);
  return {
    ...objectData("CAMERA", "Camera", from, orientation),
    settings: [
      {
        version: 2,
        cameraType: 1,
        settingsCommon: { version: 2, clipNear: 1, clipFar: 20000 },
        settingsPerspective: { fov: String(fov) },
        settingsOrthographic: { heightHalf: 50 },
        settingsDepthOfField: { enabled: false, size: 10, shape: 0, shapeRotation: 0, depthOffset: 0 },
        targetDistance: distance,
      },
    ],
  };
}

/**
 * Both dependency indices are -1, because this node is added without any dependencies.
 */
function environmentData(color: string) {
  const mapping = { repeatX: "1", repeatY: "1", offsetX: "0", offsetY: "0", rotation: "0" };
  const postprocessing = { hue: 0, saturation: 1, brightness: 1, contrast: 1, invert: false };
  return {
    version: 3,
    name: "",
    hdrZipDependencyIdx: -1,
    baseIntensity: 1,
    baseRotation: 0,
    intensity: "10",
    rotation: "0",
    shadow: { __version: 2, casting: true, extent: [1000, 1000, 1000] },
    shadowReflectionIntensity: 0.5,
    shadowSoftnessDegrees: 10,
    shadowIntensitySingle: 0.5,
    blurLevel: 0,
    projected: false,
    groundSize: 500,
    blurBackground: false,
    postprocessing: {},
    background: {
      type: "color",
      color,
      image: { imageDependencyIdx: -1, fit: "cover", mapping, postprocessing },
    },
  };
}

/** The nodes of a scene and the project's own record of it, as the platform stores both. */
export function buildScene(
  projectId: string,
  projectName: string,
  scene: HandWrittenScene,
  textureUrl: (picture: string) => string,
): Pick<SharedProjectPayload, "scene" | "nodes"> {
  const nodes: SharedProjectNode[] = [];
  // The id is derived from the project, category and name, so names must differ within a category.
  // The lights are models too, which means that no solid may be called "Key light" or "Rim light".
  const add = (category: string, name: string, data: object, binaries: readonly string[] = []): string => {
    const id = namedId(`${projectId} ${category} ${name}`);
    // Spread before the data, so a node that brings its own nodeDependencies replaces the empty
    // list.
    const lists = { nodeDependencies: [], referenceDependencies: [] };
    nodes.push({
      id,
      category,
      name,
      description: "",
      data: { ...lists, instanceId: namedId(`${id} instance`), ...data },
      binaries,
      files: [],
      libraryItem: false,
    });
    return id;
  };

  const materialIds = new Map<string, string>();
  const textureIds: string[] = [];
  for (const [name, finish] of Object.entries(scene.materials)) {
    let textureId: string | undefined;
    if (finish.texture) {
      const texture = {
        type: "IMAGE",
        name: finish.texture,
        settings: { resolution: -1 },
        isNormalMap: false,
      };
      // Named after the material and not the picture, so two materials with the same picture each
      // get a texture node.
      textureId = add("texture", `${name} texture`, texture, [textureUrl(finish.texture)]);
      textureIds.push(textureId);
    }
    materialIds.set(name, add("material", name, materialData(name, finish, textureId)));
  }

  const objectIds = scene.solids.map(({ name, material, type, primitive, at, turned, scale }) => {
    const materialId = materialIds.get(material);
    if (materialId === undefined) throw new Error(`${projectName} has no material "${material}"`);
    // The material indices are 0, because the material is the solid's only dependency.
    return add("model", name, {
      ...objectData(type, name, at, turned, scale),
      settings: {
        settingsId: namedId(`${projectId} settings ${name}`),
        primitiveSettings: primitive,
        additionalMatrix: [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1],
        materialIdx: 0,
        materialListIndices: [0],
      },
      nodeDependencies: [materialId],
    });
  });
  const key = softbox("Key light", [-300, -280, 360], [250, 250], 40, namedId(`${projectId} settings key`));
  const rim = softbox("Rim light", [360, 30, 200], [140, 300], 25, namedId(`${projectId} settings rim`));
  objectIds.push(add("model", "Key light", key), add("model", "Rim light", rim));

  const environmentId = add("environment", "Environment", environmentData(scene.background));
  const cameraId = add("camera", "Camera", cameraData(scene.camera));
  // The objects must come first, since the scene takes the positions from 0 up as its children.
  // With three solids, two materials and one texture, the objects are 0 to 4, the materials 5 and
  // 6, the texture 7, the environment 8 and the camera 9, which becomes mainCameraIdx.
  const nodeDependencies = [...objectIds, ...materialIds.values(), ...textureIds, environmentId, cameraId];
  return {
    nodes,
    scene: {
      id: namedId(`${projectId} scene`),
      ...objectData("SCENE", projectName, [0, 0, 0], UNTURNED),
      childrenDependencyIndices: objectIds.map((_, index) => index),
      uiChildrenDependencyIndices: [],
      settings: {
        orbitSettings: { mainCameraIdx: nodeDependencies.indexOf(cameraId), attachedCameraIdx: -1 },
      },
      nodeDependencies,
    },
  };
}
