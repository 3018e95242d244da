/*
 * Builds a wristwatch lying with its dial up, then tilts the whole group and lifts it until the
 * strap rests on the ground. One curve around the wrist shapes the strap, places the stitches and
 * gives the lift. The hour and minute hands follow the hours variable through formulas, while a
 * click on the crown plays an animation of the second hand and the crown. Case, dial and strap
 * each take their finishes from a list that the panel's swatches offer.
 */
import { play } from "../kit/actions";
import { DEGREES, oval, path, profile, resample, SMOOTH, times } from "../kit/curves";
import { glass, leather, material, matte, metal, palette, satin } from "../kit/materials";
import { around, at, group, lettering, mesh } from "../kit/objects";
import type { Sample } from "../kit/sample";
import type { Studio } from "../kit/studio";
import { block, disc, lathe, mirrored, place, rod, sweep } from "../kit/surfaces";
import { slider, swatches } from "../kit/widgets";

/** The watch is modelled with its dial up, and then raised by this angle to stand on its strap. */
const TILT = 68;
/**
 * Height of the dial's upper face. Print and hands are set above it, and the case's inner wall
 * ends 0.5 below it, within the dial's thickness, so no gap shows.
 */
const DIAL = 7;

const WRIST = path(
  [0, 19, 3.6],
  [0, 36, 1, SMOOTH],
  [0, 36, -40, SMOOTH],
  [0, 0, -50, SMOOTH],
  [0, -36, -40, SMOOTH],
  [0, -36, 1, SMOOTH],
  [0, -19, 3.6],
);
/**
 * Full width at both ends and 0.86 of it halfway. Strap and stitches share this, so the seam keeps
 * following the edge.
 */
const strapWidth = (t: number) => 1 - 0.14 * Math.sin(Math.PI * t);

function stitches() {
  // A stitch takes three steps of the curve: two of thread and one of gap. Stitch 0 runs from
  // point 1 to 3, and the last, 58, from 175 to 177, within the 180 steps.
  const holes = resample(WRIST, 180);
  const seam = times(59, (i) => {
    const [from, to] = [holes[3 * i + 1], holes[3 * i + 3]].map((hole) =>
      hole.clone().setX(8.2 * strapWidth(i / 59)),
    );
    return sweep([from, to], oval(1.5, 0.24, 2, 6), { up: [1, 0, 0], cap: 0.3 });
  });
  // The seam is made on the side of positive x only; the mirror adds the other.
  return mirrored(seam.flat());
}

/** Cloners, lettering, a glass, and hands that a slider sets. */
export default function watch(sample: Sample): Studio {
  // A decimal hour: 10.15 is nine minutes past ten. The hour hand then turns by -304.5 degrees and
  // the minute hand by -3654, ten full turns and 54 degrees.
  const hours = sample.variable("hours", 10.15);
  const metals = [metal("Steel", "#e2e1df", 18), metal("Gold", "#f0cd8e", 18), metal("Black", "#4a4b4e", 30)];
  const white = satin("Markers", "#f3eee4");

  const body = lathe(
    profile(
      [0, 0],
      [16, 0, 1],
      [20, 2.5, 1],
      [20, 6.4, 0.3],
      [19.4, 6.7],
      [20, 7, 0.3],
      [19.4, 9.4, 0.6],
      [18, 9.6, 0.2],
      [17.8, DIAL - 0.5],
    ),
    96,
  );
  // Makes the two lugs at positive x, one for each end of the strap; mirroring them in the case
  // gives four.
  const lugs = [1, -1].flatMap((side) =>
    sweep(
      path([11.2, 14 * side, 4.4], [11.2, 21 * side, 4.2, SMOOTH], [11.2, 23.4 * side, 2.4]),
      oval(1.2, 2, 4),
      { cap: 1 },
    ),
  );
  // Modelled along z and turned to point along x when it joins the case. The animation starts and
  // ends at the same 19.8 that places it there, so change them together.
  const crown = group(
    "Crown",
    mesh("Button", metals, disc(2.8, 1, 4, 0.6, 24), disc(1.3, -1, 1.2, 0.2, 12)),
    around(20, mesh("Flute", metals, place(block([0.5, 0.45, 2.1], 0.15), [2.8, 0, 2.5]))),
  );
  const housing = group(
    "Case",
    mesh("Body", metals, body, mirrored(lugs)),
    at(crown, [19.8, 0, 4.2], [0, 90, 0]),
  );

  const dials = palette((name, color) => material(name, color, { roughness: 38, metalness: 40 }), {
    Midnight: "#1f4266",
    Pine: "#24503f",
    Coal: "#26272a",
  });
  const dial = mesh("Dial", dials, disc(18, DIAL - 1, DIAL, 0.1));
  const print = group(
    "Print",
    around(12, mesh("Hour", white, place(block([0.9, 3.4, 0.5], 0.15), [0, 14.4, DIAL + 0.2]))),
    around(60, mesh("Minute", white, place(block([0.22, 0.9, 0.1], 0.03), [0, 17, DIAL]))),
    at(
      lettering("MERIDIAN", white, { fontSize: 1.9, amount: 0.1, distanceX: 0.3 }),
      [0, 6.4, DIAL + 0.06],
      [-90, 0, 0],
    ),
  );
  // The shift puts the pivot at the origin: the blade runs from 2 behind it to its full length,
  // and the disc lands exactly on it. The hour hand thus spans y -2 to 10. Different lifts keep
  // the hands from meeting.
  const hand = (name: string, width: number, length: number, lift: number, formula: string) => {
    const object = mesh(
      name,
      white,
      place(
        [
          ...block([width, length + 2, 0.25], 0.1),
          ...place(disc(width, -0.15, 0.15, 0.1, 20), [0, 1 - length / 2, 0]),
        ],
        [0, length / 2 - 1, DIAL + lift],
      ),
    );
    object.setEulerComponentFromExp(formula, "euler_z");
    return object;
  };
  const seconds = mesh(
    "Second hand",
    satin("Signal", "#f0692f"),
    rod([0, -4.5, DIAL + 1.7], [0, 16.4, DIAL + 1.7], 0.3, 0.14),
    disc(0.8, DIAL, DIAL + 2, 0.2, 20),
  );
  const sapphire = glass("Sapphire", "#ffffff", 0.3);
  sapphire.reflectivityValue = 0.006; // coated, so that lamps don't hide the dial
  const crystal = mesh(
    "Crystal",
    sapphire,
    lathe(profile([18, 9.3], [17.8, 10.2, 0.2], [9, 10.8, SMOOTH], [0, 10.8])),
  );

  const leathers = palette((name, color) => leather(name, color, 4), {
    Chestnut: "#94502a",
    Black: "#2b2928",
    Olive: "#6d7048",
  });
  const strap = mesh(
    "Strap",
    leathers,
    sweep(WRIST, oval(1.35, 9.8, 6, 24), { up: [1, 0, 0], cap: 1.3, scale: (t) => [1, strapWidth(t)] }),
  );
  const buckle = mesh(
    "Buckle",
    metals,
    place(sweep(oval(9.2, 2, 6, 32), oval(0.45, 2.2, 4)), [0, 0, -47.5], [90, 0, 0]),
  );
  // The buckle is already placed in the watch's coordinates, and the case has no offset of its
  // own, so joining it doesn't move the buckle.
  housing.setChild(buckle);

  // The height of the curve's lowest point once tilted. A point at y -36, z -40 comes to about
  // -48.4. The group is raised by this and by 1.35, the strap's half thickness.
  const lowest = Math.min(
    ...WRIST.map(({ y, z }) => y * Math.sin(TILT * DEGREES) + z * Math.cos(TILT * DEGREES)),
  );
  // The outer group holds the second hand's resting angle of 160, so the animation can turn the
  // hand inside it from 0 to -360 and end where it began.
  const hands = [
    hand("Hour hand", 1.3, 10, 0.8, "0 - hours * 30"),
    hand("Minute hand", 1, 15.4, 1.2, "0 - hours * 360"),
    at(group("Seconds", seconds), [0, 0, 0], [0, 0, 160]),
  ];
  sample.add(
    at(
      group(
        "Watch",
        housing,
        dial,
        print,
        ...hands,
        crystal,
        strap,
        mesh("Stitches", matte("Thread", "#ead9b8"), stitches()),
      ),
      [0, -18, 1.35 - lowest],
      [TILT, 0, 0],
    ),
  );

  // biome-ignore format: one track per line
  const sweepOnce = sample.animation(
    "Wind",
    [seconds, "euler_z", [[0, 0], [3, -360]]],
    [crown, "position_x", [[0, 19.8], [0.2, 20.8], [2.8, 20.8], [3, 19.8]]],
  );
  sample.onClick(crown, play(sweepOnce));
  // A step of 0.05 hours is three minutes, or 18 degrees of the minute hand.
  sample.panel("Meridian", "40 mm, with a sapphire crystal.", () => [
    swatches("Case", housing),
    swatches("Dial", dial),
    swatches("Strap", strap),
    slider("Set the time", hours, { min: 0, max: 12, step: 0.05 }),
  ]);
  return {
    backdrop: "#bdb3a7",
    reflectionDetail: 512,
    view: { target: [0, -6, 42], height: 106, azimuth: 27, elevation: 17 },
  };
}
