import { ColorManagement } from "three";

// Every colour in this system is a display value; conversion would change stored and shown colours.
ColorManagement.enabled = false;

export type { Curve, EulerOrder, QuaternionLike, Vector2Like, Vector3Like } from "three";
export {
  Box2,
  Box3,
  BufferAttribute,
  BufferGeometry,
  Color,
  CubicBezierCurve,
  EllipseCurve,
  Euler,
  ExtrudeGeometry,
  FloatType,
  Line3,
  Matrix3,
  Matrix4,
  OrthographicCamera,
  Path,
  PerspectiveCamera,
  Plane,
  QuadraticBezierCurve,
  Quaternion,
  Ray,
  Shape,
  ShapePath,
  ShapeUtils,
  Sphere,
  Triangle,
  Vector2,
  Vector3,
  Vector4,
} from "three";
