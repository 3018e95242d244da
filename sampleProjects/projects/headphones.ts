/*
 * Models a pair of headphones whose cushions slide inwards, off the cups. Parts of one ear are
 * made around the z axis, set in place by onEar and then mirrored, while the band and head pad are
 * sweeps along arcs across the middle. The variable cushionsAreOff holds the state of the
 * cushions: the button flips it, and the hover moves read it, so pointer and button agree on where
 * a cushion rests.
 */
import { Vector3 } from "../../engine/core/math";
import { move, set } from "../kit/actions";
import { DEGREES, oval, type Point, profile, SMOOTH, steps } from "../kit/curves";
import { cloth, leather, metal, palette, satin } from "../kit/materials";
import { group, mesh } from "../kit/objects";
import type { Sample } from "../kit/sample";
import type { Studio } from "../kit/studio";
import { block, disc, lathe, mirrored, place, rod, type Surface, stretch, sweep } from "../kit/surfaces";
import { swatches } from "../kit/widgets";

/** Puts a round part, made about the z axis, on the right ear. */
const onEar = (part: Surface) => place(stretch(part, [1.16, 1, 1]), [66, 0, 48.4], [0, 100, 0]);

/** The arc over the head, so many degrees to each side. */
const arc = (width: number, height: number, reach: number) =>
  steps(40, (t) => {
    // Maps t from 0..1 to -reach..reach. With a reach of 84 and radii of 86 and 92, the arc peaks
    // at z = 198 and ends near x = 85.5, z = 115.6, inside the hinge block centred on [85.5, 0,
    // 114].
    const angle = (2 * t - 1) * reach * DEGREES;
    return new Vector3(width * Math.sin(angle), 0, 106 + height * Math.cos(angle));
  });

/** Two material switchers, and cushions that come off under the pointer or by a button. */
export default function headphones(sample: Sample): Studio {
  const shells = palette(satin, { Bone: "#e9e2d5", Graphite: "#2f3134", Sage: "#93a590" });
  const leathers = palette(leather, { Cognac: "#b5683a", Black: "#2c2a29", Sand: "#dcc3a0" });
  const up: Point = [0, 1, 0];

  const cup = lathe(
    profile(
      [0, 0],
      [40, 0, 1],
      [41, 13, SMOOTH],
      [33, 21, SMOOTH],
      [27.5, 21.4, 0.4],
      [27, 20],
      [26.5, 21.6, 0.4],
      [12, 22.6, SMOOTH],
      [0, 22.6],
    ),
  );
  const band = sweep(arc(86, 92, 84), oval(2.6, 15, 4, 24), {
    up,
    cap: 2,
    // The band tapers to 0.6 of its width at both ends and is full at the top, where the sine is
    // 1.
    scale: (t) => [1, 0.6 + 0.4 * Math.sin(Math.PI * t)],
  });
  const frame = mesh("Shell", shells, mirrored(onEar(cup)), band);

  // A half circle from y = 45 through x = -45 to y = -45. Its ends fall within the pins, which
  // span 39 to 48 along y once turned.
  const fork = steps(28, (t) => new Vector3(-45 * Math.sin(Math.PI * t), 45 * Math.cos(Math.PI * t), 9));
  const pins = [90, -90].flatMap((turn) => place(disc(4, 39, 48, 1, 20), [0, 0, 9], [turn, 0, 0]));
  const hinge = [
    ...onEar([...sweep(fork, 2.1), ...pins]),
    ...rod([84, 0, 97.5], [85.4, 0, 112], 2.4),
    ...place(block([6.6, 19.6, 8], 2), [85.5, 0, 114]),
  ];
  const fittings = mesh(
    "Fittings",
    metal("Champagne", "#e8dcc8", 20),
    mirrored([...hinge, ...onEar(disc(40.6, -1.6, 0.2, 0.5, 64))]),
  );
  const grilles = mesh("Grilles", cloth("Mesh", "#38383a", 2.5), mirrored(onEar(disc(30, -4, -1))));

  // The profile ends on its first point, so the cushion is a closed ring.
  const cushion = onEar(
    lathe(
      profile(
        [30, -1.6],
        [21, -3, SMOOTH],
        [20, -22, SMOOTH],
        [43, -23, SMOOTH],
        [42, -2, SMOOTH],
        [30, -1.6],
      ),
    ),
  );
  // The names rely on mirrored returning the original part first and its mirror image second.
  const [right, left] = mirrored(cushion).map((grid, i) =>
    mesh(i === 0 ? "Right cushion" : "Left cushion", leathers, [grid]),
  );
  // Radii 5.5 and 6 smaller than the band's place the pad just beneath it.
  const pad = sweep(arc(80.5, 86, 52), oval(6, 12.5, 2.6, 20), { up, cap: 7 });
  const padding = group("Padding", left, right, mesh("Head pad", leathers, pad));
  sample.add(group("Headphones", frame, fittings, grilles, padding));

  const areOff = sample.variable("cushionsAreOff", 0);
  // Inwards is +x for the left cushion and -x for the right. Hovering moves the left one to 5
  // while it is on, and to 24 + 5 = 29 while it is off.
  const pull = (side: typeof left, by: number) =>
    move(side, [`${side === left ? 1 : -1} * (24 * cushionsAreOff + ${by})`, 0, 0]);
  for (const side of [left, right]) {
    sample.on("ON_MOUSE_ENTER", side, pull(side, 5));
    sample.on("ON_MOUSE_EXIT", side, pull(side, 0));
  }
  sample.hotspot(
    [0, -11, 201],
    "Spring steel inside",
    "The band keeps its shape and spreads 240 grams evenly.",
  );
  // The button lists its flip of the variable before the two pulls, whose formulas read that
  // variable. Pulling by 0 leads to the resting place: 0 or 24 from the cup.
  sample.panel("Aria", "Headphones, built to be repaired.", () => [
    swatches("Shell", frame),
    swatches("Leather", padding),
    sample.button(
      '{IF(cushionsAreOff > 0, "Put the cushions back", "Take the cushions off")}',
      set(areOff, "1 - cushionsAreOff"),
      pull(left, 0),
      pull(right, 0),
    ),
  ]);
  return { backdrop: "#ccb9b1", view: { target: [0, 0, 92], height: 290, azimuth: 38, elevation: 12 } };
}
