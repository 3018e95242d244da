/*
 * Checks the maths of the deformers on one-vertex geometries. Each kind has a table of settings,
 * cage, input corner and expected corner; check turns the rows into tests, and deform places the
 * cage, calls simpleDeform directly and reads the arrays back. Rows with empty settings depend on
 * the defaults.
 */
import { expect, it } from "vitest";
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { SimplexNoise } from "../../core/math/simplexNoise";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { wrap } from "../testing/testModifiers";
import { Bend } from "./bend";
import { Noise } from "./noise";
import type { SimpleDeform } from "./simpleDeform";
import { Skew } from "./skew";
import { SpherifyPlugin } from "./spherifyPlugin";
import { Stretch } from "./stretch";
import { Taper } from "./taper";
import { Twist } from "./twist";

const cage = (x: number, y: number, z: number) => new Matrix4().makeScale(x, y, z);
const TALL = cage(2, 2, 10);
const WIDE = cage(10, 2, 2);
/**
 * The scale acts before the quarter turn, which lays the side of 10 along y.
 */
const TURNED = new Matrix4().makeRotationX(Math.PI / 2).multiply(TALL);
const CUBE = cage(100, 100, 100);
const TOWER = cage(100, 100, 200);

/** A corner is its position and, if it has one, its normal. */
function deform(deformer: SimpleDeform, matrix: Matrix4, corner: number[]): number[] {
  const geometry = new QeltBufferGeometry();
  geometry.vertices = Float32Array.from(corner.slice(0, 3));
  geometry.normals = Float32Array.from(corner.slice(3));
  deformer.setHelperBoxLocalMatrix(matrix);
  deformer.simpleDeform(geometry);
  return [...geometry.vertices, ...geometry.normals];
}

const near = (values: number[]) => values.map((value) => expect.closeTo(value, 4));

/** Without a result, the corner stays. */
type Case<Kind extends SimpleDeform> = [
  Partial<Kind["settings"]>,
  cage: Matrix4,
  from: number[],
  to?: number[],
];

function check<Kind extends SimpleDeform>(Kind: new () => Kind, cases: Case<Kind>[]): void {
  // The matrix moves to the end so that the title's three %j take the settings, input and result.
  it.each(cases.map(([settings, matrix, from, to = from]) => [settings, from, to, matrix] as const))(
    `${Kind.name} with %j takes %j to %j`,
    (settings, from, to, matrix) => {
      expect(deform(wrap(new Kind(), [], settings), matrix, from)).toEqual(near(to));
    },
  );
}

// The default 20° is reached over the cage's height: z = -6 gives 20 · (-6 + 5) / 10 = -2°. With
// "limited" the angle stops at the ends, so z = 7 still gets 20°.
check(Twist, [
  [{}, TALL, [1, 0, 5], [0.9396926, 0.3420201, 5]],
  [{}, TALL, [1, 0, -6], [0.9993908, -0.0348995, -6]],
  [{ limits: "limited" }, TALL, [1, 0, 7], [0.9396926, 0.3420201, 7]],
  [{ limits: "limited" }, TALL, [1, 0, -6]],
  [{ limits: "withinBox" }, TALL, [1, 0, 0], [0.9848078, 0.1736482, 0]],
  [{ limits: "withinBox" }, TALL, [3, 0, 0]],
  [{ axis: "x" }, WIDE, [5, 0, 1], [5, -0.3420201, 0.9396926]],
  [{ axis: "-x" }, WIDE, [-5, 0, 1], [-5, 0.3420201, 0.9396926]],
  [{ axis: "y" }, cage(2, 10, 2), [1, 5, 0], [0.9396926, 5, -0.3420201]],
  [{ axis: "-y" }, cage(2, 10, 2), [1, -5, 0], [0.9396926, -5, 0.3420201]],
  [{ axis: "-z" }, TALL, [1, 0, -5], [0.9396926, -0.3420201, -5]],
  [{}, TURNED, [1, 5, 0], [0.9396926, 5, -0.3420201]],
  [{ limits: "limited" }, TURNED, [1, -7, 0], [0.9975641, -7, 0.0697565]],
  [{ angle: 90 }, TOWER.clone().setPosition(0, 0, 100), [50, 0, 100], [35.35534, 35.35534, 100]],
]);

// The height of 10 becomes an arc of 20° with the radius 10 / 0.349 = 28.65, so the top lands at x
// = -28.65 · (1 - cos 20°) = -1.728. Past a limited top the corner goes on straight along the
// tangent. An angle of 0 has no finite radius and has to change nothing.
check(Bend, [
  [{}, TALL, [0, 0, 5, 0, 0, 1], [-1.7276792, 0, 4.7981554, -0.3420201, 0, 0.9396926]],
  [{}, TALL, [1, 0, 5, 1, 0, 0], [-0.7879865, 0, 5.1401755, 0.9396926, 0, 0.3420201]],
  [{ limits: "limited" }, TALL, [0, 0, 7, 0, 0, 1], [-2.4117194, 0, 6.6775406, -0.3420201, 0, 0.9396926]],
  [{ limits: "limited" }, TALL, [0, 0, -7, 0, 0, 1]],
  [{ limits: "withinBox", direction: 45 }, TALL, [0.9, 0.9, 5]],
  [{ direction: 90 }, TALL, [0, 0, 5], [0, -1.7276792, 4.7981554]],
  [{ angle: 360 }, TALL, [0, 0, 5, 0, 0, 1], [0, 0, -5, 0, 0, 1]],
  [{ angle: -20 }, TALL, [0, 0, 5], [1.7276792, 0, 4.7981554]],
  [{ angle: 0 }, TALL, [0, 0, 5]],
  [{ axis: "x" }, WIDE, [5, 0, 0, 1, 0, 0], [4.7981554, 0, 1.7276792, 0.9396926, 0, 0.3420201]],
  [{}, TURNED, [0, -5, 0], [-1.7276792, -4.7981554, 0]],
]);

// At z = 0, half the height, the default strength of 0.5 leaves 0.75 of the width. The normal's x
// is divided by the same 0.75. At strength 1 the top has no width, so the normal stays instead of
// being divided by zero. The box tolerance lies between 0.00005 and 0.0002.
check(Taper, [
  [{}, CUBE, [10, 0, 0, 0.6, 0, 0.8], [7.5, 0, 0, Math.SQRT1_2, 0, Math.SQRT1_2]],
  [{}, CUBE, [10, 0, 80], [5, 0, 80]],
  [{}, CUBE, [10, 0, -80]],
  [{ strength: 1 }, CUBE, [10, 0, 50, 0.6, 0, 0.8], [0, 0, 50, 0.6, 0, 0.8]],
  [{ curvature: 1, fillet: false }, CUBE, [10, 0, 0], [8.75, 0, 0]],
  [{ curvature: 1 }, CUBE, [10, 0, -25], [9.375, 0, -25]],
  [{ curvature: 1 }, CUBE, [10, 0, 25], [5.625, 0, 25]],
  [{ limits: "withinBox" }, CUBE, [50.00005, 0, 0], [37.50004, 0, 0]],
  [{ limits: "withinBox" }, CUBE, [50.0002, 0, 0]],
  [{ limits: "unlimited" }, CUBE, [10, 0, 0]],
]);

// The shift grows from 0 at the base to 0.5 · 100 = 50 at the top. By default it goes on outside:
// z = 200 is 1.5 heights up and moves by 75.
check(Skew, [
  [{}, TOWER, [0, 0, 0], [25, 0, 0]],
  [{}, TOWER, [0, 0, 200], [75, 0, 200]],
  [{}, TOWER, [0, 0, -200], [-25, 0, -200]],
  [{ direction: 90 }, cage(100, 10, 200), [0, 0, 100], [0, 50, 100]],
  [{ axis: "x" }, TOWER, [50, 0, 0], [50, 0, -100]],
  [{ limits: "limited" }, TOWER, [0, 0, 200], [50, 0, 200]],
  [{ limits: "withinBox" }, TOWER, [0, 0, 200]],
  [{ curvature: 1, fillet: false }, TOWER, [0, 0, 0], [12.5, 0, 0]],
]);

// The default shortens the cage to 0.8 and widens its middle to 1.2. At the end the side's slope
// is 0.4 / 0.8 = 0.5, so the normal tilts by atan(0.5); a factor of -1 flattens the cage and tilts
// it by 90°.
check(Stretch, [
  [{}, CUBE, [10, 0, 0], [12, 0, 0]],
  [{ axis: "-z" }, CUBE, [10, 0, 100], [4, 0, 80]],
  [{ limits: "limited" }, CUBE, [10, 0, -100, 1, 0, 0], [10, 0, -90, 1, 0, 0]],
  [{ limits: "withinBox" }, CUBE, [60, 0, 10]],
  [{}, CUBE, [50, 0, 50, 1, 0, 0], [50, 0, 40, 0.8944272, 0, 0.4472136]],
  [{ factor: -1 }, CUBE, [50, 0, 50, 1, 0, 0], [50, 0, 0, 0, 0, 1]],
  [{}, CUBE, [0, 0, 50, 0.6, 0, 0.8], [0, 0, 40, 0.6, 0, 0.8]],
]);

it("tilts a slanted normal by a quaternion that is not of unit length", () => {
  const angle = 0.6 * Math.atan(0.5);
  const tilt = new Quaternion().setFromAxisAngle(new Vector3(0, -0.6, 0), angle);
  // Multiplying by the conjugate also scales by the quaternion's squared length, about 0.988, so
  // the expected normal is slightly shorter than 1.
  const { x, y, z } = tilt
    .clone()
    .multiply(new Quaternion(0.6, 0, 0.8, 0))
    .multiply(tilt.conjugate());
  expect(deform(new Stretch(), CUBE, [50, 0, 50, 0.6, 0, 0.8]).slice(3)).toEqual(near([x, y, z]));
});

// The sphere passes through the cage's corners: a cube of 100 has the radius 50 · √3 = 86.6, and
// strength 0.5 takes x = 10 halfway there, to 48.3. The centre has no direction, so it can only
// leave along its normal.
check(SpherifyPlugin, [
  [{}, CUBE, [10, 0, 0, 0, 1, 0], [86.60254, 0, 0, 1, 0, 0]],
  [{ strength: 0.5 }, CUBE, [10, 0, 0, -1, 0, 0], [48.30127, 0, 0, -1, 0, 0]],
  [{ strength: 0.5 }, CUBE, [0, 0, 0, 0, 1, 0], [0, 43.30127, 0, 0, 1, 0]],
  [{}, TURNED, [1, 0, 0], [5.196152, 0, 0]],
  [{}, CUBE, [0, 0, 0]],
  [{ limits: "withinBox" }, cage(1, 1, 1), [0.4, 0.4, 0.4], [0.5, 0.5, 0.5]],
  [{ limits: "withinBox" }, cage(1, 1, 1), [0.5, 0.5, 0.5, 1, 0, 0]],
  [{ limits: "withinBox" }, cage(1, 1, 1), [0, 0, 0, 1, 0, 0]],
  [{ limits: "limited", strength: 0.5 }, cage(1, 1, 1), [0.7, 0, 0]],
]);

/**
 * The expected values hold only while instances built without arguments give the same noise as the
 * deformer's own.
 */
const simplex = new SimplexNoise();
const octave = ([x, y, z]: number[], period: number, amount: number) => [
  x + amount * simplex.noise2D(y / period, z / period),
  y + amount * simplex.noise2D(z / period, x / period),
  z + amount * simplex.noise2D(x / period, y / period),
];
const POINT = [10, 20, 30];
const BUMPED = octave(POINT, 102, 10);

// Levels of 1.5 round up to two octaves; the second has the period 101 / 2 + 1 = 51.5 and samples
// the point that the first has moved. At the origin the noise is 0, which a curve of -1 would turn
// into infinity. A scale of -2 makes the first period 0.
check(Noise, [
  [{}, CUBE, POINT, BUMPED],
  [{ levels: 1.5 }, CUBE, POINT, octave(BUMPED, 51.5, 5)],
  [{ levels: -1 }, CUBE, POINT],
  [{ curve: 0 }, CUBE, POINT, POINT.map((value, i) => value + 10 * Math.sign(BUMPED[i] - value))],
  [{ curve: -1, levels: 1e12 }, CUBE, [0, 0, 0]],
  [{ scale: new Vector3(-2, -2, -2) }, CUBE, POINT],
  [{}, CUBE, [10, 20, 50.00005], octave([10, 20, 50.00005], 102, 10)],
  [{}, CUBE, [10, 20, 50.0002]],
  [{ limits: "limited" }, TALL.clone().setPosition(1, 1, 1), [11, 21, 31], BUMPED.map((value) => value + 1)],
]);
