import { ColorManagement } from "three";

// Every colour in this system is a display value; conversion would change stored and shown colours.
ColorManagement.enabled = false;

export type { EulerOrder, QuaternionLike, Vector2Like, Vector3Like } from "three";
export {
  Box2,
  Box3,
  BufferAttribute,
  BufferGeometry,
  Color,
  Euler,
  FloatType,
  Line3,
  Matrix3,
  Matrix4,
  OrthographicCamera,
  PerspectiveCamera,
  Plane,
  Quaternion,
  Ray,
  Sphere,
  Triangle,
  Vector2,
  Vector3,
  Vector4,
} from "three";
