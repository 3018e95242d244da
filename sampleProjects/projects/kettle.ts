/*
 * Models a kettle and a glass carafe, mostly by turning profiles around the z axis and sweeping
 * sections along paths. Pot and cover are separate meshes, because the cover has to rise with the
 * lid, but they share one list of finishes. A selection joins them again, so that a single row of
 * swatches addresses both.
 */
import { PluginSelection } from "../../engine/scene/selection/pluginSelection";
import { move } from "../kit/actions";
import { path, profile, SMOOTH } from "../kit/curves";
import { glass, lacquer, matte, metal, steel, wood } from "../kit/materials";
import { at, group, mesh } from "../kit/objects";
import type { Sample } from "../kit/sample";
import type { Studio } from "../kit/studio";
import { lathe, sweep } from "../kit/surfaces";
import { swatches } from "../kit/widgets";

function carafe() {
  // The profile climbs the outside and returns down the inside, so the glass has a wall and a
  // floor 3 thick.
  const jug = lathe(
    profile(
      [0, 0],
      [56, 0, 14],
      [50, 34, SMOOTH],
      [22, 96, SMOOTH],
      [44, 150, 1],
      [42, 151, 1],
      [20, 96, SMOOTH],
      [48, 34, SMOOTH],
      [53.5, 3, 12],
      [0, 3],
    ),
  );
  // It reaches a little into the glass. A slit between the two would glitter in motion.
  const coffee = lathe(profile([0, 2.7], [53.8, 2.7, 12], [49.4, 27.7, SMOOTH], [42.3, 46, 1], [0, 45]));
  // Ends on its first point, which closes the collar into a solid ring.
  const collar = lathe(
    profile(
      [32.6, 76],
      [35.8, 76, 1.5],
      [31.7, 94.3, SMOOTH],
      [37, 118, 1.5],
      [33.9, 118],
      [28.5, 94.3, SMOOTH],
      [32.6, 76],
    ),
  );
  return group(
    "Carafe",
    mesh("Glass", glass("Glass"), jug),
    mesh("Coffee", lacquer("Coffee", "#2c1408"), coffee),
    mesh("Collar", wood("Oak", "#e0b47c", 1.5), collar),
  );
}

/** Metals, glass and hotspots. The lid lifts under the pointer. */
export default function kettle(sample: Sample): Studio {
  const finishes = [
    steel(),
    metal("Copper", "#eba584"),
    matte("Graphite", "#2b2d2f"),
    lacquer("Enamel", "#ece7dc"),
  ];
  const walnut = wood("Walnut", "#a86e45", 1.5);

  // The inner floor at z = 4 makes the base 4 thick. The opening has a radius of 40 and the rim
  // tops out at 113; the cover is shaped to these numbers.
  const pot = lathe(
    profile(
      [0, 0],
      [80, 0, 12],
      [56, 108, 12],
      [42, 110, 1],
      [42, 113, 1],
      [40, 113, 1],
      [40, 106],
      [53, 104],
      [74, 4],
      [0, 4],
    ),
  );
  // Starts at radius 68, behind the pot's outer wall, so the joint is covered. The scale falls
  // from 1 to 0.45, taking the radius from 8.5 to about 3.8, faster near the pot than at the tip.
  const spout = sweep(
    path([-68, 0, 20], [-112, 0, 22, SMOOTH], [-112, 0, 104, SMOOTH], [-146, 0, 124, SMOOTH], [-162, 0, 112]),
    8.5,
    {
      scale: (t) => 1 - 0.55 * t ** 0.8,
      cap: 0.5,
    },
  );
  const arm = sweep(path([52, 0, 94], [84, 0, 112, SMOOTH], [116, 0, 112, 14], [126, 0, 94]), 4.2);
  // Overlaps the end of the arm. It is thickest about two thirds of the way down, at 1.1 times the
  // radius, and slimmer at both ends.
  const grip = sweep(path([123, 0, 100], [140, 0, 66, SMOOTH], [146, 0, 22]), 11, {
    scale: (t) => 0.8 + 0.3 * Math.sin(2.4 * t),
    cap: 5,
  });
  // The plug of radius 39 fits the opening of 40, the underside clears the rim by 0.4, and the
  // skirt from 42.6 hangs outside the rim's 42.
  const cover = mesh(
    "Cover",
    finishes,
    lathe(
      profile(
        [0, 108],
        [39, 108],
        [39, 113.4],
        [42.6, 113.4],
        [42.6, 110.3],
        [44.4, 110.3, 0.8],
        [44.4, 117, 1.8],
        [24, 120.6, SMOOTH],
        [0, 120.6],
      ),
    ),
  );
  const lid = group(
    "Lid",
    cover,
    mesh("Knob", walnut, lathe(profile([0, 120], [8, 120, 2], [13, 139, 3], [0, 140]), 32)),
  );
  const body = mesh("Pot", finishes, pot, spout, arm);
  sample.add(
    at(group("Kettle", body, lid, mesh("Grip", walnut, grip)), [22, -44, 0], [0, 0, 20]),
    at(carafe(), [-72, 150, 0]),
  );

  // Leaves out the knob and grip, which keep their walnut, and the carafe. It is added to the
  // library before the swatches refer to it.
  const steelParts = new PluginSelection("Steel", null, [body, cover]);
  sample.library.pluginSelections.add(steelParts);

  // Lifting by 9 brings the plug's lower edge from 108 to 117, clear of the rim at 113. Leaving
  // moves the lid back to its original place.
  sample.on("ON_MOUSE_ENTER", lid, move(lid, [0, 0, 9]));
  sample.on("ON_MOUSE_EXIT", lid, move(lid, [0, 0, 0]));
  sample.hotspot([-82, -94, 66], "Gooseneck spout", "Narrows to 6 mm, for a slow and even stream.");
  sample.hotspot([30, -123, 16], "Thick base", "Three layers spread the heat, on gas or induction.");
  sample.panel("Kelda", "Pour-over kettle, 0.9 litres.", () => [swatches("Finish", steelParts)]);
  return {
    backdrop: "#adbaaf",
    reflectionDetail: 512,
    view: { target: [16, 0, 64], height: 370, azimuth: 6, elevation: 16 },
  };
}
