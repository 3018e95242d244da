/*
 * Sets up a table scene with three pendant lamps, five candles and a bowl of fruit. Each pendant
 * has an on/off variable and multiplies it by the shared brightness in its formulas, so the slider
 * dims all three while a click on a shade switches one. Candles have fixed intensities and keep
 * burning at any slider position. Lamps, candles and bowl are modelled around their own origin and
 * then moved into place.
 */
import { Vector3 } from "../../engine/core/math";
import { PointLight } from "../../engine/scene/lights/pointLight";
import { SpotLight } from "../../engine/scene/lights/spotLight";
import { set } from "../kit/actions";
import { dome, type Point, path, profile, SMOOTH } from "../kit/curves";
import { brass, glowing, matte, satin, stoneware, wood } from "../kit/materials";
import { aim, at, group, mesh, rgb } from "../kit/objects";
import type { Sample } from "../kit/sample";
import type { Studio } from "../kit/studio";
import { ball, block, disc, lathe, place, stretch, sweep } from "../kit/surfaces";
import { slider } from "../kit/widgets";

const WARM = "#ffd3a0";
const TOP = 36;

/**
 * Each name is spliced into a variable name, such as isSandOn, so it must be unique and free of
 * spaces.
 */
const PENDANTS: readonly { name: string; color: string; radius: number; position: Point }[] = [
  { name: "Sand", color: "#ddd1ba", radius: 135, position: [-330, 20, 520] },
  { name: "Pine", color: "#1f4a3e", radius: 175, position: [10, -30, 400] },
  { name: "Clay", color: "#c9582f", radius: 110, position: [335, 30, 590] },
];
const CANDLES: readonly Point[] = [
  [-400, -40, 70],
  [-315, -110, 40],
  [290, -100, 50],
  [365, 10, 96],
  [440, -60, 30],
];

function pendant(sample: Sample, { name, color, radius, position }: (typeof PENDANTS)[number]) {
  const switchName = `is${name}On`;
  const isOn = sample.variable(switchName, 1);
  // Gives "isSandOn * brightness", which is 80 at the start and 0 when switched off. Spot,
  // reflector and bulb scale this same product, by 1.5, 0.8 and 3, and so go dark together.
  const level = `${switchName} * brightness`;
  const shade = mesh(
    `${name} shade`,
    satin(name, color),
    lathe([...profile([radius - 3, 0], [radius - 1.5, -2]), ...dome(radius)]),
  );
  // The spot sits just below the bulb, whose lowest point is at -0.22 of the radius, so that the
  // bulb does not block the light when shadows are cast.
  const spot = aim(
    new SpotLight(undefined, `${name} light`),
    new Vector3(0, 0, -0.25 * radius),
    new Vector3(0, 1, -500),
  );
  Object.assign(spot.settings, {
    intensityInput: `${level} * 1.5`,
    color: rgb(WARM),
    radius: 30,
    coneWidthDegreesOuter: 42,
    coneWidthDegreesInner: 12,
    useAO: true,
  });
  spot.settings.shadow.casting = true;
  // The variable is 0 or 1, so subtracting it from 1 flips it.
  sample.onClick(shade, set(isOn, `1 - ${switchName}`));
  // The reflector is a second dome, 3 smaller and with its profile reversed so that it faces
  // inwards. Being a mesh of its own, it can glow while the outside of the shade does not. The
  // cord runs up to 2400, far beyond the top of the view.
  const parts = group(
    name,
    shade,
    mesh(
      "Reflector",
      glowing(matte("Reflector", "#bdb6aa"), WARM, `${level} * 0.8`),
      lathe(dome(radius - 3).toReversed()),
    ),
    mesh(
      "Bulb",
      glowing(satin("Bulb", "#ffffff"), "#fff1d8", `${level} * 3`),
      place(ball(0.27 * radius, 48), [0, 0, 0.05 * radius]),
    ),
    mesh("Cap", brass(), disc(17, radius - 2, radius + 34, 3, 32), disc(7, radius + 33, radius + 48, 2, 16)),
    mesh("Cord", matte("Cord", "#1c1c1c"), sweep(path([0, 0, radius], [0, 0, 2400]), 2.6)),
    spot,
  );
  return at(parts, position);
}

function candle([x, y, height]: Point) {
  // The flame's tip is 29 above the wax, so the light hangs 5 over it, outside the mesh.
  const light = at(new PointLight(undefined, "Candlelight"), [0, 0, height + 34]);
  Object.assign(light.settings, { intensityInput: "2", color: rgb("#ffa550"), radius: 6, useAO: true });
  const flame = lathe(profile([0, 2], [8, 6, SMOOTH], [3, 20, SMOOTH], [0, 29]), 12);
  const parts = group(
    "Candle",
    mesh("Wax", glowing(matte("Wax", "#efe4cf"), "#ffb060", 12), disc(25, 0, height, 3, 32)),
    mesh("Flame", glowing(matte("Flame", "#000000"), "#ffc070", 260), place(flame, [0, 0, height])),
    light,
  );
  // TOP is the board's upper surface, so x and y are places on the table and the candle's height
  // counts from there.
  return at(parts, [x, y, TOP]);
}

function fruitBowl() {
  const bowl = lathe(
    profile(
      [0, 0],
      [56, 0, 3],
      [126, 26, SMOOTH],
      [146, 72, 3],
      [140, 73, 3],
      [120, 32, SMOOTH],
      [54, 10, SMOOTH],
      [0, 10],
    ),
    48,
  );
  // Four oranges form a ring and the fifth rests on them, higher by about 45.
  const spots: Point[] = [
    [-58, -22, 58],
    [26, -52, 58],
    [62, 24, 60],
    [-16, 52, 58],
    [0, -4, 104],
  ];
  const oranges = spots.map((spot) => place(stretch(ball(39, 48), [1, 1, 0.94]), spot));
  return group(
    "Bowl",
    mesh("Dish", stoneware("Oat", "#e9e0d0", 30), bowl),
    mesh("Oranges", satin("Peel", "#c25a10"), ...oranges),
  );
}

/** An evening scene with nine lights. A slider dims the pendants, and a click switches one. */
export default function pendants(sample: Sample): Studio {
  const brightness = sample.variable("brightness", 80);
  // Raised by half its thickness, the board spans z = 0 to TOP. The quarter turn lays its long
  // side of 1060 along x, under the row of lamps.
  const board = mesh(
    "Board",
    wood("Oak", "#c99b68", 0.35),
    place(block([400, 1060, TOP], 12), [0, 0, TOP / 2], [0, 0, 90]),
  );
  sample.add(
    ...PENDANTS.map((each) => pendant(sample, each)),
    board,
    at(fruitBowl(), [0, -10, TOP]),
    ...CANDLES.map(candle),
  );
  sample.panel("Trio", "Click a shade to switch it.", () => [
    // Never dark, so that a click on a shade always shows.
    slider("Brightness · {brightness} %", brightness, { min: 10, max: 100, step: 5 }),
  ]);
  // This brightness is a fixed number for the studio and independent of the slider's variable of
  // the same name.
  return {
    backdrop: "#4d5b57",
    brightness: 0.6,
    environment: "apartment",
    view: { target: [0, 0, 380], height: 1060, azimuth: 8, elevation: 7 },
  };
}
