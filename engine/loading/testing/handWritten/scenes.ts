/*
 * Describes everyday objects as still lifes in plain data: each scene constant defines its
 * materials under keys, and its solids name those keys. The z axis points up and every camera
 * stands at a negative y, so a larger x lies further right in the picture and a larger y further
 * back. Small helpers turn angles into points of a circle or return groups of solids, which the
 * scenes spread into their own lists. Stacked solids often reach a unit or so into each other,
 * which leaves no gap between them.
 */
import type { HandWrittenScene } from "./buildScene";
import { box, capsule, combine, cone, cylinder, type Solid, sphere, torus, turn } from "./solids";

/**
 * Solids refer to a material by the key a scene gives it, not by this constant: the speaker lists
 * the same values as "Aluminium".
 */
const STEEL = { color: "#cfccc6", roughness: 24, metalness: 100 };
const BRASS = { color: "#d9b072", roughness: 26, metalness: 100 };
const WALNUT = { color: "#8f5d38", roughness: 40, texture: "walnut.jpg" };

/**
 * The sign multiplies x, so one description serves both sides: 64 * side puts a leg at -64 or 64.
 * Without `as const` the side would have the type string | number, and the multiplication would
 * not compile.
 */
const SIDES = [
  ["left", -1],
  ["right", 1],
] as const;

/** A point of an upright circle, counted clockwise from its top. */
function onCircle(radius: number, degrees: number): readonly [x: number, z: number] {
  // The sine goes to x and the cosine to z, so 0 degrees gives [0, radius] and 90 degrees gives
  // [radius, 0]. Negative angles run to the left of the top.
  const angle = (degrees * Math.PI) / 180;
  return [radius * Math.sin(angle), radius * Math.cos(angle)];
}

/**
 * The legs are 64 high and the armrests start at 62, so each leg ends inside its armrest. A
 * negative turn about x leans the top of a solid towards positive y, away from the camera, as the
 * back cushion does by 17 degrees.
 */
export const loungeChair: HandWrittenScene = {
  background: "#93a0ad",
  camera: { from: [350, -540, 175], to: [0, 3, 58], fov: 20 },
  materials: { Walnut: WALNUT, Wool: { color: "#d2a04a", roughness: 95, texture: "wool.jpg" } },
  solids: [
    box("Seat cushion", "Wool", [113, 104, 20], 8, { at: [0, -3, 31], turned: turn("x", -6) }),
    box("Back cushion", "Wool", [113, 18, 80], 8, { at: [0, 36, 44], turned: turn("x", -17) }),
    ...SIDES.flatMap(([name, side]) => [
      capsule(`Front leg ${name}`, "Walnut", 2.6, 64, { at: [64 * side, -50, 0] }),
      capsule(`Back leg ${name}`, "Walnut", 2.6, 64, { at: [64 * side, 54, 0] }),
      box(`Armrest ${name}`, "Walnut", [10, 118, 3.4], 1.6, { at: [63 * side, 0, 62] }),
      box(`Side rail ${name}`, "Walnut", [4, 104, 4], 1.6, { at: [63 * side, 2, 25] }),
    ]),
    box("Front rail", "Walnut", [126, 4, 4], 1.6, { at: [0, -47, 26] }),
    box("Back rail", "Walnut", [126, 4, 4], 1.6, { at: [0, 50, 25] }),
  ],
};

/**
 * The stem stands on the ground and ends at 112, inside the shade that begins at 106. Scaled by
 * 0.44, the shade is about 75.7 high instead of 172.
 */
export const tableLamp: HandWrittenScene = {
  background: "#b59984",
  camera: { from: [120, -640, 155], to: [0, 0, 90], fov: 22 },
  materials: {
    Lacquer: { color: "#b8452c", roughness: 22 },
    Opal: { color: "#f3e6cf", roughness: 18, emission: 55 },
    Brass: BRASS,
  },
  solids: [
    cylinder("Foot", "Lacquer", { radius: 42, height: 5, edge: 2.4 }),
    cone("Skirt", "Lacquer", { radius: 38, height: 46, edge: 3 }, { at: [0, 0, 3] }),
    cylinder("Stem", "Lacquer", { radius: 11, height: 112, edge: 3 }),
    torus("Collar", "Brass", 21, 2.2, { at: [0, 0, 108] }),
    sphere("Shade", "Opal", 86, { at: [0, 0, 106], scale: [1, 1, 0.44] }),
  ],
};

/**
 * Expects the calling scene to define "Brass" and "Cord" besides the material passed in. The
 * height is that of the shade's lowest point, and the size scales the shade and the cap, but not
 * the cap's rounding or the cord.
 */
function pendant(
  name: string,
  material: string,
  x: number,
  y: number,
  height: number,
  size: number,
): Solid[] {
  // A shade is 2 * 46 * 0.62 = 57.04 sizes high, so a cap at 56 sizes starts just inside it, and
  // the cord starts one size below the cap's end at 67. For size 0.8 at height 180 the cap stands
  // at 224.8 and the cord at 232.8.
  return [
    sphere(`${name} shade`, material, 46 * size, { at: [x, y, height], scale: [1, 1, 0.62] }),
    cylinder(
      `${name} cap`,
      "Brass",
      { radius: 6 * size, height: 11 * size, edge: 1.5 },
      { at: [x, y, height + 56 * size] },
    ),
    cylinder(`${name} cord`, "Cord", { radius: 0.8, height: 200 }, { at: [x, y, height + 66 * size] }),
  ];
}

export const pendants: HandWrittenScene = {
  background: "#8b9b90",
  camera: { from: [30, -660, 105], to: [0, 0, 162], fov: 24 },
  materials: {
    Sand: { color: "#d9cdb8", roughness: 28 },
    Pine: { color: "#2f4a44", roughness: 28 },
    Clay: { color: "#c4643c", roughness: 28 },
    Cord: { color: "#2b2b2b", roughness: 70 },
    Brass: BRASS,
  },
  solids: [
    ...pendant("Small", "Clay", 108, 20, 180, 0.8),
    ...pendant("Medium", "Sand", -98, -10, 162, 0.92),
    ...pendant("Large", "Pine", 10, -25, 102, 1.18),
  ],
};

/**
 * From the ground up, the parts span 0 to 15, 14 to 130, 128 to 135 and 134 to 139. Whoever
 * changes one height has to move everything above it, since these positions are literals.
 */
export const speaker: HandWrittenScene = {
  background: "#9aa6a2",
  camera: { from: [150, -620, 215], to: [2, 0, 70], fov: 20 },
  materials: {
    Cloth: { color: "#56736b", roughness: 85, texture: "cloth.jpg" },
    Aluminium: STEEL,
    Rubber: { color: "#2a2b2c", roughness: 55 },
    Light: { color: "#fff0d6", roughness: 50, emission: 100 },
    Leather: { color: "#a8693c", roughness: 55 },
  },
  solids: [
    cylinder("Foot", "Rubber", { radius: 50, height: 15, edge: 3 }),
    cylinder("Body", "Cloth", { radius: 56, height: 116, edge: 10 }, { at: [0, 0, 14] }),
    cylinder("Top", "Aluminium", { radius: 54.5, height: 7, edge: 3 }, { at: [0, 0, 128] }),
    cylinder("Dial", "Aluminium", { radius: 30, height: 5, edge: 2 }, { at: [0, 0, 134] }),
    torus("Light ring", "Light", 38.5, 1.2, { at: [0, 0, 134] }),
    torus("Loop", "Leather", 17, 2.4, { at: [57, 0, 100], turned: turn("x", 90), scale: [1, 1.6, 2.6] }),
  ],
};

export const headphones: HandWrittenScene = {
  background: "#b39d92",
  camera: { from: [60, -620, 155], to: [0, 0, 70], fov: 20 },
  materials: {
    Shell: { color: "#e8e0d2", roughness: 34 },
    Leather: { color: "#8a5535", roughness: 55 },
    Steel: STEEL,
  },
  solids: [
    ...SIDES.flatMap(([name, side]) => {
      // Points the axis of the cup and the cushion outwards: 90 degrees about y turns up into
      // positive x, and -90 into negative x. The cup then reaches from 56 to 68 on its side.
      const turned = turn("y", 90 * side);
      return [
        cylinder(
          `Cup ${name}`,
          "Shell",
          { radius: 36, height: 12, edge: 5 },
          { at: [56 * side, 0, 38], turned },
        ),
        torus(`Cushion ${name}`, "Leather", 26, 8, { at: [44 * side, 0, 38], turned }),
        capsule(`Arm ${name}`, "Steel", 1.6, 26, { at: [65 * side, 0, 56] }),
      ];
    }),
    ...Array.from({ length: 19 }, (_, i) => {
      // Nineteen steps of 10 degrees run from -90 to 90, both ends included, so the band is a half
      // circle over the head.
      const degrees = -90 + i * 10;
      // Neighbouring pieces are about 11.2 apart on this radius, less than their width of 12.5, so
      // they overlap into a closed band. Turning each by its own angle makes its thickness point
      // away from the centre; the topmost, at 0 degrees, stands at z = 66 + 64 = 130.
      const [x, z] = onCircle(64, degrees);
      return box(`Band ${i + 1}`, "Shell", [12.5, 15, 4], 1.6, {
        at: [x, 0, 66 + z],
        turned: turn("y", degrees),
      });
    }),
  ],
};

/**
 * Each neck starts a little below the crown of its vessel, so that its whole rim is inside the
 * curved wall. The tall vessel is 2 * 46 * 1.55 = 142.6 high and its neck starts at 127; a wider
 * neck would have to start lower.
 */
export const vessels: HandWrittenScene = {
  background: "#b5ada1",
  camera: { from: [50, -660, 170], to: [2, 0, 82], fov: 23 },
  materials: {
    Oat: { color: "#e9dfcf", roughness: 50 },
    Ink: { color: "#3f5a66", roughness: 18 },
    Terracotta: { color: "#b9603d", roughness: 60 },
  },
  solids: [
    sphere("Tall vessel", "Oat", 46, { at: [-12, 25, 0], scale: [1, 1, 1.55] }),
    cylinder("Tall neck", "Oat", { radius: 13, height: 48, edge: 4 }, { at: [-12, 25, 127] }),
    sphere("Round vessel", "Ink", 50, { at: [78, -10, 0], scale: [1, 1, 0.86] }),
    cylinder("Round neck", "Ink", { radius: 17, height: 18, edge: 4 }, { at: [78, -10, 80] }),
    sphere("Low vessel", "Terracotta", 40, { at: [-92, -32, 0], scale: [1, 1, 0.7] }),
    cylinder("Low neck", "Terracotta", { radius: 20, height: 11, edge: 4 }, { at: [-92, -32, 51] }),
  ],
};

/**
 * A negative turn about y leans a capsule to the left: the spout starts at x = -42, z = 12 and, 74
 * long at -28 degrees, ends near x = -77, z = 77.
 */
export const kettle: HandWrittenScene = {
  background: "#9caa9c",
  camera: { from: [50, -640, 145], to: [-3, 0, 47], fov: 19 },
  materials: { Steel: STEEL, Walnut: WALNUT },
  solids: [
    cylinder("Body", "Steel", { radius: 47, height: 69, edge: 17 }),
    cylinder("Lid", "Steel", { radius: 31, height: 4, edge: 1.5 }, { at: [0, 0, 68] }),
    cylinder("Knob", "Walnut", { radius: 6, height: 9, edge: 2.5 }, { at: [0, 0, 74] }),
    capsule("Spout", "Steel", 4.5, 74, { at: [-42, 0, 12], turned: turn("y", -28) }),
    capsule("Handle bar", "Steel", 1.9, 48, { at: [32, 0, 62], turned: turn("y", 72) }),
    capsule("Grip", "Walnut", 5, 52, { at: [84, 0, 20], turned: turn("y", -4) }),
  ],
};

/**
 * Needs "Steel" and "Lid" among the scene's materials. The height is that of the body alone; the
 * lid and the loop come on top of it.
 */
function bottle(
  name: string,
  material: string,
  x: number,
  y: number,
  radius: number,
  height: number,
): Solid[] {
  // The body starts at 3, inside the slightly wider base. With a height of 142 it ends at 145, the
  // ring spans 144 to 149 and the lid 148 to 167. The loop's axis points to negative y, so the
  // offset of 1.8, its tube radius, centres it on the bottle.
  return [
    cylinder(`${name} body`, material, { radius, height, edge: 12 }, { at: [x, y, 3] }),
    cylinder(`${name} base`, "Steel", { radius: radius + 0.4, height: 7, edge: 1.2 }, { at: [x, y, 0] }),
    cylinder(`${name} ring`, "Steel", { radius: 15.8, height: 5, edge: 0.6 }, { at: [x, y, height + 2] }),
    cylinder(`${name} lid`, "Lid", { radius: 17.8, height: 19, edge: 2.8 }, { at: [x, y, height + 6] }),
    torus(`${name} loop`, "Lid", 12, 1.8, { at: [x, y + 1.8, height + 24], turned: turn("x", 90) }),
  ];
}

export const bottles: HandWrittenScene = {
  background: "#b3ab9d",
  camera: { from: [90, -680, 175], to: [0, 0, 86], fov: 21 },
  materials: {
    Fjord: { color: "#31505f", roughness: 42 },
    Rowan: { color: "#d3764a", roughness: 42 },
    Lid: { color: "#2c2e30", roughness: 45 },
    Steel: STEEL,
  },
  solids: [...bottle("Large", "Fjord", -42, 12, 31.5, 142), ...bottle("Small", "Rowan", 46, -16, 34.5, 102)],
};

/** The shell rests on a plinth that hides its lower half. */
const SHELL = { radius: 54, length: 1.28, height: 0.9, top: 44 } as const;

/**
 * A position is that of a solid's base, so the shell starts at 44 - 54 * 0.9 = -4.6, which brings
 * its middle level with the plinth's top.
 */
export const helmet: HandWrittenScene = {
  background: "#b5aa97",
  camera: { from: [360, -460, 230], to: [0, 0, 52], fov: 21 },
  materials: {
    Shell: { color: "#e4dccb", roughness: 28 },
    Rib: { color: "#2f4a52", roughness: 40 },
    Plinth: { color: "#c9bda8", roughness: 90 },
  },
  solids: [
    cylinder("Plinth", "Plinth", { radius: 84, height: SHELL.top, edge: 1 }),
    sphere("Shell", "Shell", SHELL.radius, {
      at: [0, 0, SHELL.top - SHELL.radius * SHELL.height],
      scale: [1, SHELL.length, SHELL.height],
    }),
    ...[-30, -15, 0, 15, 30].map((x) => {
      // As large as the shell is there, and a little larger.
      const size = 1.02 * Math.sqrt(1 - (x / SHELL.radius) ** 2);
      // Subtracting the scaled half height keeps the middle of each rib at the plinth's top,
      // whatever its size. At x = 30 the size is about 0.848 and the rib starts near 2.8. An x
      // beyond the shell's radius would make the root NaN.
      return sphere(`Rib ${x}`, "Rib", SHELL.radius, {
        at: [x, 0, SHELL.top - SHELL.radius * SHELL.height * size],
        scale: [0.14, SHELL.length * size, SHELL.height * size],
      });
    }),
  ],
};

/**
 * Tilts the upward axis towards the camera. The positions of the case, dial and bezel and the
 * origin in `onDial` are literals that fit this angle, so a new angle needs new positions too.
 */
const DIAL_TILT = 60;

/** Something flat on the dial, its middle at a distance from the centre in the direction of a minute. */
function onDial(
  name: string,
  material: string,
  size: readonly [width: number, length: number],
  { distance, minute, lift }: { readonly distance: number; readonly minute: number; readonly lift: number },
): Solid {
  // A minute is 6 degrees. The point is first found in the plane of the dial, where `up` runs
  // towards the twelve.
  const [x, up] = onCircle(distance, minute * 6);
  // Sine and cosine of the tilt, about 0.866 and 0.5. They split a step along the dial, and a step
  // off it, into y and z.
  const [depth, height] = onCircle(1, DIAL_TILT);
  // The lift moves along the dial's normal, towards the viewer. Marker 3, at minute 15, gets x =
  // 32, y = -75.4 and z = 123.8. The spin within the dial has to come before the tilt, and it is
  // negative because minutes run clockwise.
  return box(name, material, [size[0], size[1], 0.8], 0.2, {
    at: [x, -74.9 + up * height - lift * depth, 123.5 + up * depth + lift * height],
    turned: combine(turn("x", DIAL_TILT), turn("z", -minute * 6)),
  });
}

/**
 * The hands show about 1:51: the hour hand at minute 9 is 1.8 hours past twelve. Their lifts are
 * 0.8 apart, the thickness of each piece, so they pass over one another without sharing space.
 * Scaled by 6.5, the strap is 33.8 wide, and starting at x = -17 centres it.
 */
export const watch: HandWrittenScene = {
  background: "#b3a99c",
  camera: { from: [230, -580, 250], to: [2, -12, 86], fov: 20 },
  materials: {
    Steel: STEEL,
    Dial: { color: "#1d3a4c", roughness: 28 },
    Markers: { color: "#eee6d8", roughness: 25, metalness: 100 },
    Seconds: { color: "#e2682f", roughness: 40 },
    Leather: { color: "#7c4a2c", roughness: 55 },
  },
  solids: [
    torus("Strap", "Leather", 76, 2.6, { at: [-17, 2, 80], turned: turn("y", 90), scale: [1, 1, 6.5] }),
    cylinder(
      "Case",
      "Steel",
      { radius: 44.5, height: 15, edge: 3.5 },
      { at: [0, -62, 116], turned: turn("x", DIAL_TILT) },
    ),
    cylinder(
      "Dial",
      "Dial",
      { radius: 38.5, height: 1 },
      { at: [0, -74.6, 123.3], turned: turn("x", DIAL_TILT) },
    ),
    torus("Bezel", "Steel", 40.5, 2.4, { at: [0, -73.5, 122.6], turned: turn("x", DIAL_TILT) }),
    cylinder(
      "Crown",
      "Steel",
      { radius: 5.2, height: 7, edge: 1.2 },
      { at: [44, -68, 119], turned: turn("y", 90) },
    ),
    ...Array.from({ length: 12 }, (_, hour) =>
      onDial(`Marker ${hour}`, "Markers", [1.8, 7], { distance: 32, minute: hour * 5, lift: 0.6 }),
    ),
    onDial("Hour hand", "Markers", [2.6, 23], { distance: 9, minute: 9, lift: 1.4 }),
    onDial("Minute hand", "Markers", [2, 33], { distance: 14, minute: 51, lift: 2.2 }),
    onDial("Second hand", "Seconds", [0.8, 40], { distance: 11, minute: 28, lift: 3 }),
  ],
};
