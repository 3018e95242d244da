/*
 * Assembles a lounge chair from a wooden frame and two interchangeable sets of cushions. Cushions
 * and backrest are modelled flat around their own origin, then set in place with the position and
 * turn in SEAT and BACK, so frame and upholstery tilt together. Both cushion styles are made by
 * functions of the same signature and have the same nominal sizes.
 */
import { oval, type Point, path, roundedRectangle, SMOOTH, times } from "../kit/curves";
import { cloth, palette, wood } from "../kit/materials";
import { group, mesh, variants } from "../kit/objects";
import type { Sample } from "../kit/sample";
import type { Studio } from "../kit/studio";
import { block, mirrored, place, rod, type Surface, sweep } from "../kit/surfaces";
import { choice, swatches } from "../kit/widgets";

const SEAT: readonly [at: Point, turn: Point] = [
  [0, -64, 335],
  [-7, 0, 0],
];
/**
 * Shared by the back cushion, the uprights and the slats. A change here moves them together, but
 * not the armrests and legs, which use chair coordinates.
 */
const BACK: readonly [at: Point, turn: Point] = [
  [0, 262, 590],
  [70, 0, 0],
];

/** With piping around both faces. */
function cushion(width: number, depth: number, thickness: number): Surface {
  const piping = sweep(roundedRectangle(width - 14, depth - 14, 34), oval(4.5, 4.5, 2, 6));
  // One ring of piping for each face, 7 in from it: a cushion 104 thick has them at z = -45 and
  // 45.
  const faces = [-1, 1].flatMap((side) => place(piping, [0, 0, side * (thickness / 2 - 7)]));
  return [...block([width, depth, thickness], 28, 22), ...faces];
}

function channels(width: number, depth: number, thickness: number): Surface {
  // Five rolls, each 8 wider than their spacing, so neighbours overlap and leave a groove, not a
  // gap. At a width of 596 they are 127.2 wide and 119.2 apart.
  return times(5, (i) =>
    place(block([width / 5 + 8, depth, thickness], 42, 8), [((i - 2) * width) / 5, 0, 0]),
  ).flat();
}

function frame(): Surface {
  const armrest = sweep(
    path([326, -352, 540], [328, -200, 548, SMOOTH], [326, 120, 520, SMOOTH], [312, 300, 500]),
    oval(36, 12, 3, 24),
    {
      // Towards the back the armrest narrows to half its width, from 36 to 18, while its thickness
      // grows from 0.85 to 1.25 of the section's 12.
      scale: (t) => [1 - 0.5 * t ** 1.5, 0.85 + 0.4 * t],
      cap: 22,
    },
  );
  // One side of the chair; the return below mirrors it. The last rod is an upright of the
  // backrest, given in the backrest's own coordinates.
  const side = [
    ...armrest,
    ...rod([338, -330, 4], [326, -280, 536], 11, 28, 14),
    ...rod([326, 420, 4], [314, 262, 500], 11, 28, 14),
    ...sweep(path([330, -300, 290], [320, 345, 212]), oval(11, 24, 4, 20)),
    ...place(rod([282, -330, -72], [282, 250, -72], 16, 20, 12), ...BACK),
  ];
  const rail = (y: number, z: number) => sweep(path([-324, y, z], [324, y, z]), oval(11, 22, 4, 20));
  // At z = -72 the slats lie behind the back cushion, whose half thickness is 46. The six slats
  // are centred, from x = -200 to 200.
  const back = [
    ...rod([-282, 222, -72], [282, 222, -72], 12, 20, 12),
    ...rod([-312, -322, -72], [312, -322, -72], 14),
    ...times(6, (i) => rod([(i - 2.5) * 80, -322, -72], [(i - 2.5) * 80, 222, -72], 6, 11, 6)).flat(),
  ];
  // Rails and backrest already span the middle, so mirroring them too would double them. The
  // rails' heights, 286 and 226, follow the slope of the side rails.
  return [...mirrored(side), ...rail(-292, 286), ...rail(240, 226), ...place(back, ...BACK)];
}

/** A configurator with material switchers, an object switcher and hotspots, at true size for AR. */
export default function loungeChair(sample: Sample): Studio {
  const wools = palette((name, color) => cloth(name, color, 0.42), {
    Ochre: "#f0b040",
    Moss: "#87996c",
    Fjord: "#587c96",
    Rust: "#d06c48",
    Oat: "#f4e9d6",
  });
  const woods = [wood("Walnut", "#a86c44"), wood("Oak", "#f6cf98"), wood("Smoked ash", "#54463e")];

  // `make` gives the shape and this function the sizes and places, so a further style needs just a
  // function like cushion.
  const upholster = (name: string, make: typeof cushion) =>
    mesh(name, wools, place(make(596, 552, 104), ...SEAT), place(make(596, 470, 92), ...BACK));
  const cushions = variants("Cushions", upholster("Piped", cushion), upholster("Channelled", channels));
  const timber = mesh("Frame", woods, frame());
  sample.add(group("Chair", timber, cushions));

  sample.hotspot(
    [328, -240, 557],
    "Shaped by hand",
    "Each armrest is cut from one plank, then oiled three times.",
  );
  sample.hotspot([-130, 215, 690], "Woven wool", "The covers unzip, and both cushions can be turned over.");
  // The wool swatches take the whole group of variants, so a chosen wool also holds after
  // switching the cushions.
  sample.panel("Halden", "Lounge chair, made to order.", () => [
    swatches("Wood", timber),
    choice("Cushions", cushions),
    swatches("Wool", cushions),
  ]);
  return { backdrop: "#adb8c2", view: { target: [0, 0, 370], height: 1280, azimuth: 36, elevation: 14 } };
}
