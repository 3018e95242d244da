/*
 * Turns a stored type string into the object that reads and writes nodes of that type. Two tables
 * of rows pair types with serializer classes, and building a map creates one serializer per row.
 * The smaller map is made first and its entries are spread into the full one, so both hold the
 * very same instances. `getInstance` hands out one shared set, while `new NodeSerializerMap()`
 * makes a separate one. Looking up a type without a row gives undefined.
 */
import { sceneObjects } from "../core/model/sceneObjects";
import { userInterfaceObjects } from "../ui/model/vocabulary";
import { NurbsObjectSerializer } from "./cad/nurbsObjectSerializer";
import { ClippingPlaneSerializer } from "./clipping/clippingPlaneSerializer";
import {
  DirectionalLightSerializer,
  PointLightSerializer,
  RectangleLightSerializer,
  SpotLightSerializer,
} from "./lights/lightSerializers";
import {
  BooleanIntersectionOperatorSerializer,
  BooleanOperatorSerializer,
  BooleanSubtractOperationSerializer,
  BooleanUnionOperatorSerializer,
} from "./modifiers/booleanSerializers";
import {
  GridClonerSerializer,
  LinearClonerSerializer,
  ObjectClonerSerializer,
  RadialClonerSerializer,
  RandomizeSerializer,
} from "./modifiers/clonerSerializers";
import {
  BendSerializer,
  NoiseSerializer,
  SkewSerializer,
  SpherifySerializer,
  StretchSerializer,
  TaperSerializer,
  TwistSerializer,
} from "./modifiers/deformerSerializers";
import {
  BevelSerializer,
  SimplifySerializer,
  SmoothNormalsSerializer,
  SubdivisionSurfaceSerializer,
  SymmetrySerializer,
} from "./modifiers/meshSerializers";
import { BoneObjectSerializer } from "./objects/boneObjectSerializer";
import { BufferObjectSerializer } from "./objects/bufferObjectSerializer";
import { CameraSerializer } from "./objects/cameraSerializer";
import { EmptyObjectSerializer } from "./objects/emptyObjectSerializer";
import { HotspotSerializer } from "./objects/hotspotSerializer";
import { LineObjectSerializer } from "./objects/lineObjectSerializer";
import { ObjectSwitcherSerializer } from "./objects/objectSwitcherSerializer";
import { UVProjectionSerializer } from "./objects/uvProjectionSerializer";
import { ImagePlaneSerializer } from "./primitives/imagePlaneSerializer";
import {
  PrimitiveCirclePlaneSerialize,
  PrimitiveInfinitePlaneSerialize,
  PrimitiveShadowPlaneSerialize,
} from "./primitives/planeSerializers";
import { PrimitiveSquarePlaneSerialize } from "./primitives/primitiveSquarePlaneSerialize";
import {
  PrimitiveBoxSerializer,
  PrimitiveCapsuleSerialize,
  PrimitiveConeSerializer,
  PrimitiveCylinderSerializer,
  PrimitivePolyhedronSerializer,
  PrimitiveSphereSerializer,
  PrimitiveTorusSerializer,
  PrimitiveTubeSerializer,
} from "./primitives/solidSerializers";
import type { Serializer } from "./serializer";
import { GaussianSplatObjectSerializer } from "./splats/gaussianSplatObjectSerializer";
import { SVGObjectSerializer } from "./svg/svgObjectSerializer";
import { Text3DSerializer } from "./text/text3DSerializer";
import {
  ColorDataSerializer,
  InputFieldDataSerializer,
  SliderDataSerializer,
} from "./ui/boundWidgetSerializers";
import {
  ButtonDataSerializer,
  DividerDataSerializer,
  EmbedDataSerializer,
  ImageDataSerializer,
  TextDataSerializer,
} from "./ui/contentSerializers";
import { ContainerDataSerializer, CustomizerSerializer } from "./ui/panelSerializers";
import { MaterialSwitcherDataSerializer, ObjectSwitcherDataSerializer } from "./ui/switcherSerializers";

/** Types that only older projects have. Those with a serializer are read into objects of current kinds. */
export const ExtinctSceneObjects = {
  LINE_OBJECT: "LINE_OBJECT",
  WHEELS: "WHEELS",
  UV_PROJECTION: "UV_PROJECTION",
  BOOLEAN_UNION: "BOOLEAN_UNION",
  BOOLEAN_INTERSECT: "BOOLEAN_INTERSECT",
  BOOLEAN_SUBTRACT: "BOOLEAN_SUBTRACT",
  HDR_LIGHT: "HDR_LIGHT",
  TUBE_LIGHT: "TUBE_LIGHT",
  HEMISPHERE_LIGHT: "HEMISPHERE_LIGHT",
} as const;
/**
 * The union of the string values above. It can share its name with the constant because TypeScript
 * keeps types and values apart. A value added to the constant joins this type by itself, but can't
 * be read until it also has a row; `WHEELS`, for one, has none.
 */
export type ExtinctSceneObjects = (typeof ExtinctSceneObjects)[keyof typeof ExtinctSceneObjects];

/**
 * Holds a class, not an instance, so that every map built from the rows gets serializers of its
 * own. The class must be constructible without arguments. As the type is a plain string, the
 * compiler won't notice a row whose type belongs to no vocabulary.
 */
type Row = readonly [type: string, serializer: new () => Serializer];

/** One row per kind of 3D object and user-interface element, here or in `FURTHER_ROWS`. */
const BASE_ROWS: readonly Row[] = [
  [ExtinctSceneObjects.LINE_OBJECT, LineObjectSerializer],
  [ExtinctSceneObjects.UV_PROJECTION, UVProjectionSerializer],
  [sceneObjects.EMPTY_OBJECT, EmptyObjectSerializer],
  [sceneObjects.OBJECT_SWITCHER, ObjectSwitcherSerializer],
  [sceneObjects.BUFFER_OBJECT, BufferObjectSerializer],
  [sceneObjects.PRIMITIVE_BOX, PrimitiveBoxSerializer],
  [sceneObjects.PRIMITIVE_SPHERE, PrimitiveSphereSerializer],
  [sceneObjects.PRIMITIVE_CYLINDER, PrimitiveCylinderSerializer],
  [sceneObjects.PRIMITIVE_TUBE, PrimitiveTubeSerializer],
  [sceneObjects.PRIMITIVE_CONE, PrimitiveConeSerializer],
  [sceneObjects.PRIMITIVE_POLYHEDRON, PrimitivePolyhedronSerializer],
  [sceneObjects.PRIMITIVE_TORUS, PrimitiveTorusSerializer],
  [sceneObjects.PRIMITIVE_CAPSULE, PrimitiveCapsuleSerialize],
  [sceneObjects.SQUARE_PLANE, PrimitiveSquarePlaneSerialize],
  [sceneObjects.CIRCLE_PLANE, PrimitiveCirclePlaneSerialize],
  [sceneObjects.SHADOW_PLANE, PrimitiveShadowPlaneSerialize],
  [sceneObjects.INFINITE_PLANE, PrimitiveInfinitePlaneSerialize],
  [sceneObjects.CAMERA, CameraSerializer],
  [sceneObjects.SPOT_LIGHT, SpotLightSerializer],
  [sceneObjects.POINT_LIGHT, PointLightSerializer],
  [sceneObjects.DIRECTIONAL_LIGHT, DirectionalLightSerializer],
  [sceneObjects.RECTANGLE_LIGHT, RectangleLightSerializer],
  [sceneObjects.TWIST, TwistSerializer],
  [sceneObjects.BEND, BendSerializer],
  [sceneObjects.RANDOMIZE, RandomizeSerializer],
  [sceneObjects.LINEAR_CLONER, LinearClonerSerializer],
  [sceneObjects.RADIAL_CLONER, RadialClonerSerializer],
  [sceneObjects.GRID_CLONER, GridClonerSerializer],
  [sceneObjects.OBJECT_CLONER, ObjectClonerSerializer],
  [sceneObjects.SYMMETRY, SymmetrySerializer],
  [sceneObjects.TAPER, TaperSerializer],
  [sceneObjects.SIMPLIFY, SimplifySerializer],
  [sceneObjects.STRETCH, StretchSerializer],
  [sceneObjects.SPHERIFY, SpherifySerializer],
  [sceneObjects.NOISE, NoiseSerializer],
  [sceneObjects.SUBDIVISION_SURFACE, SubdivisionSurfaceSerializer],
  [sceneObjects.SKEW, SkewSerializer],
  [sceneObjects.SMOOTH_NORMALS, SmoothNormalsSerializer],
  [sceneObjects.NURBS_OBJECT, NurbsObjectSerializer],
  [sceneObjects.TEXT3D, Text3DSerializer],
  [sceneObjects.IMAGE_PLANE, ImagePlaneSerializer],
  [sceneObjects.HOTSPOT, HotspotSerializer],
  [sceneObjects.BONE, BoneObjectSerializer],
  [sceneObjects.CLIPPING_PLANE, ClippingPlaneSerializer],
  [sceneObjects.GAUSSIAN_SPLAT, GaussianSplatObjectSerializer],
  [userInterfaceObjects.CUSTOMIZER, CustomizerSerializer],
  [userInterfaceObjects.MATERIAL_SWITCHER_DATA, MaterialSwitcherDataSerializer],
  [userInterfaceObjects.OBJECT_SWITCHER_DATA, ObjectSwitcherDataSerializer],
  [userInterfaceObjects.TEXT, TextDataSerializer],
  [userInterfaceObjects.DIVIDER, DividerDataSerializer],
  [userInterfaceObjects.BUTTON, ButtonDataSerializer],
  [userInterfaceObjects.IMAGE, ImageDataSerializer],
  [userInterfaceObjects.CONTAINER, ContainerDataSerializer],
  [userInterfaceObjects.SLIDER, SliderDataSerializer],
  [userInterfaceObjects.COLOR_PANEL, ColorDataSerializer],
  [userInterfaceObjects.INPUT_FIELD, InputFieldDataSerializer],
  [userInterfaceObjects.EMBED, EmbedDataSerializer],
];

/**
 * These rows go into `map` but not into `baseSerializerMap`, so code that holds only a
 * `BaseSerializerMap` finds nothing for their types. A type should stand in just one of the two
 * tables: on a repeat, the row here would win in `map` while the base map kept a different
 * instance.
 */
const FURTHER_ROWS: readonly Row[] = [
  [ExtinctSceneObjects.BOOLEAN_UNION, BooleanUnionOperatorSerializer],
  [ExtinctSceneObjects.BOOLEAN_INTERSECT, BooleanIntersectionOperatorSerializer],
  [ExtinctSceneObjects.BOOLEAN_SUBTRACT, BooleanSubtractOperationSerializer],
  [sceneObjects.BEVEL, BevelSerializer],
  [sceneObjects.BOOLEAN_OPERATOR, BooleanOperatorSerializer],
  [sceneObjects.SVG_OBJECT, SVGObjectSerializer],
];

/**
 * Creates new serializers on every call, in row order. `as const` types the pairs as tuples, which
 * the `Map` constructor needs. If a type stood in two rows, both serializers would be created and
 * the map would keep the later one.
 */
const instantiate = (rows: readonly Row[]) => rows.map(([type, Class]) => [type, new Class()] as const);

/** The serializers of all kinds but booleans, bevels and SVG objects. */
export class BaseSerializerMap {
  /**
   * Built anew for each instance of the class, so two separately constructed maps share no
   * serializers. Only the map is read-only; the serializers in it can still be changed.
   */
  readonly baseSerializerMap: ReadonlyMap<string, Serializer> = new Map(instantiate(BASE_ROWS));
}

/** The serializer of each stored type. Materials, textures and other items are read by their category instead. */
export class NodeSerializerMap extends BaseSerializerMap {
  /** For callers that only convert objects: these serializers report to nobody. */
  private static instance: NodeSerializerMap | null = null;

  /**
   * Base class fields are initialised before those of a subclass, so `baseSerializerMap` is
   * already filled when it is spread here. Instantiating `BASE_ROWS` a second time instead would
   * give separate serializers, and a hook set through one map would be missing in the other.
   */
  readonly map: ReadonlyMap<string, Serializer> = new Map([
    ...this.baseSerializerMap,
    ...instantiate(FURTHER_ROWS),
  ]);

  /**
   * Every caller gets the same serializers, so whatever one of them sets on a serializer, the
   * others meet too. Code that needs hooks of its own has to construct a map instead.
   */
  static getInstance(): NodeSerializerMap {
    // The first call builds all the serializers; later calls find the field set and skip the
    // constructor.
    NodeSerializerMap.instance ??= new NodeSerializerMap();
    return NodeSerializerMap.instance;
  }
}
