/*
 * Builds three stoneware vessels, one of them holding grass whose plumes are a cloud of Gaussian
 * splats. The stem curves are shared: the same points carry the swept stalks and place the fibres,
 * so the two stay together when a stem changes. The tall vessel is fluted by moving the points of
 * a lathed surface, then stretched by the height variable inside a twist deformer.
 */
import { Quaternion, Vector3 } from "../../engine/core/math";
import { Twist } from "../../engine/modifiers/deformers/twist";
import { GaussianSplatObject } from "../../engine/objects/splats/gaussianSplatObject";
import { allocateSplats } from "../../engine/objects/splats/splatData";
import { type Curve, path, profile, resample, SMOOTH, smoothstep } from "../kit/curves";
import { matte, palette, stoneware } from "../kit/materials";
import { at, group, mesh, nest, rgb } from "../kit/objects";
import type { Sample } from "../kit/sample";
import type { Studio } from "../kit/studio";
import { lathe, sweep, warp } from "../kit/surfaces";
import { random } from "../kit/textures";
import { slider, swatches } from "../kit/widgets";

/**
 * In model units, ten to the slider's centimetre: the vessel starts at 26 cm, where its scale is
 * 1.
 */
const HEIGHT = 260;
const FLUTES = 18;
const FIBRES_PER_PLUME = 1500;

const STEMS = [
  path([0, 0, 20], [2, 0, 190, SMOOTH], [-6, 10, 290, SMOOTH], [-42, 14, 335]),
  path([-8, 0, 20], [8, 4, 170, SMOOTH], [34, 20, 270, SMOOTH], [86, 30, 305]),
  path([-14, 6, 20], [2, 0, 150, SMOOTH], [46, -20, 214, SMOOTH], [112, -34, 215]),
].map((stem) => resample(stem, 40));

/** Pampas grass: every fibre of the plumes is one long, thin splat. */
function plumes(stems: readonly Curve[]): GaussianSplatObject {
  const splats = allocateSplats(stems.length * FIBRES_PER_PLUME);
  const [root, tip] = [rgb("#b8966a"), rgb("#fff4de")];
  for (let i = 0; i < splats.numSplats; i++) {
    // Deals the splats out in turn, so every stem gets exactly FIBRES_PER_PLUME of them.
    const stem = stems[i % stems.length];
    const [along, outward] = [random(i, 1), random(i, 2)];
    // Picks one of the 17 segments from 23 to 39, the upper part of the stem; 0.5 gives 31. The
    // next point is read too, so a stem needs points up to index 40.
    const index = 23 + Math.floor(along * 17);
    // Cloned because sub changes its vector in place, and the stalks are swept from these same
    // points.
    const forward = stem[index + 1].clone().sub(stem[index]).normalize();
    // A random direction made square to the stem, so that fibres leave it sideways on all sides.
    const spread = new Vector3(random(i, 3), random(i, 4), random(i, 5))
      .subScalar(0.5)
      .projectOnPlane(forward)
      .normalize();
    // This reuses the vector of "forward", which no longer holds the stem's direction afterwards.
    // Outer fibres droop more.
    const fibre = forward
      .addScaledVector(spread, 0.6)
      .add(new Vector3(0, 0, -0.25 * outward))
      .normalize();
    // Shapes the plume: the furthest reach is 12 at its ends and 36 about 37 % of the way up,
    // where the sine peaks.
    const reach = outward * (12 + 24 * Math.sin(Math.PI * along ** 0.7));
    // Turns the x axis onto the fibre, since x is the splat's long side in the scales below.
    const { x, y, z, w } = new Quaternion().setFromUnitVectors(new Vector3(1, 0, 0), fibre);
    const color = root.clone().lerp(tip, 0.15 + 0.55 * outward + 0.2 * spread.z + 0.1 * random(i, 6));
    stem[index]
      .clone()
      .lerp(stem[index + 1], random(i, 7))
      .addScaledVector(fibre, reach)
      .toArray(splats.positions, 3 * i);
    // Scales are stored as natural logarithms: 4.2 along the fibre and 0.32 across it.
    splats.scales.set([4.2, 0.32, 0.32].map(Math.log), 3 * i);
    // The splat data takes w first, unlike the quaternion's own x, y, z, w.
    splats.rotations.set([w, x, y, z], 4 * i);
    splats.colors.set([...color.multiplyScalar(255).toArray(), 190], 4 * i);
  }
  const cloud = new GaussianSplatObject("Plumes");
  cloud.setSplatData(splats);
  return cloud;
}

function flutedVase() {
  const outside = resample(
    profile([40, 3], [72, 70, SMOOTH], [62, 160, SMOOTH], [17, 215, SMOOTH], [19, HEIGHT - 2]),
    40,
  );
  const lip = profile([19, HEIGHT - 1], [17, HEIGHT + 1, SMOOTH], [15, HEIGHT - 1], [14, 225], [0, 225]);
  // Six segments to a flute, so that all flutes get the same shape; a count that is no multiple of
  // FLUTES would make them uneven.
  return warp(lathe([...profile([0, 0], [38, 0]), ...outside, ...lip], 6 * FLUTES), (point) => {
    // Fades the flutes in over the lowest 25 units and out between 170 and 225, which leaves foot
    // and lip round. In between, a radius of 72 swings by about 2.3 either way.
    const depth = 0.032 * smoothstep(0, 25, point.z) * smoothstep(225, 170, point.z);
    const swell = 1 + depth * Math.cos(FLUTES * Math.atan2(point.y, point.x));
    return point.multiply(new Vector3(swell, swell, 1));
  });
}

/** A twist deformer whose child a slider stretches, and a splat cloud. */
export default function vessels(sample: Sample): Studio {
  const height = sample.variable("height", HEIGHT / 10);

  const tall = mesh("Tall vessel", stoneware("Oat", "#efe6d6", 52), flutedVase());
  tall.setScaleComponentFromExp(`height / ${HEIGHT / 10}`, "scale_z");
  const twist = nest(new Twist(), tall);
  twist.settings.angle = 110;
  // Comes after the nesting, when the vessel is already the twist's child.
  twist.resetBBox();

  const glazes = palette((name, color) => stoneware(name, color, 14), {
    Ink: "#2f5568",
    Moss: "#5f7248",
    Plum: "#5e3443",
    Frost: "#c9d6d6",
  });
  const round = mesh(
    "Round vessel",
    glazes,
    lathe(
      profile(
        [0, 0],
        [40, 0, 3],
        [76, 50, SMOOTH],
        [62, 112, SMOOTH],
        [19, 120, SMOOTH],
        [22, 146, 2],
        [18, 146, 2],
        [15, 116],
        [0, 110],
      ),
    ),
  );
  // The stalks taper to 0.3 of their width at the tip.
  const grass = mesh(
    "Stems",
    matte("Straw", "#c4a572"),
    ...STEMS.map((stem) => sweep(stem, 1.1, { scale: (t) => 1 - 0.7 * t })),
  );
  // The outside ends at radius 24, height 80, where the inside begins. Move both points together,
  // or the rim opens.
  const low = group(
    "Low vessel",
    mesh(
      "Outside",
      stoneware("Terracotta", "#c8673f", 62),
      lathe(
        profile(
          [0, 0],
          [32, 0, 3],
          [68, 36, SMOOTH],
          [46, 72, SMOOTH],
          [27, 76, SMOOTH],
          [30, 88, 2],
          [26, 88, 2],
          [24, 80],
        ),
      ),
    ),
    // Darker, as so little light gets in.
    mesh(
      "Inside",
      stoneware("Unlit terracotta", "#6e3520", 62),
      lathe(profile([24, 80], [23, 74, SMOOTH], [56, 40, SMOOTH], [28, 6, SMOOTH], [0, 6])),
    ),
  );
  sample.add(
    at(twist, [-52, 60, 0]),
    at(group("Bouquet", round, grass, plumes(STEMS)), [78, -10, 0]),
    at(low, [-128, -58, 0]),
  );

  sample.panel("Tuva", "Stoneware, thrown to order.", () => [
    swatches("Round vessel · glaze", round),
    slider("Tall vessel · {height} cm", height, { min: 18, max: 34 }),
  ]);
  return { backdrop: "#b9ae9f", view: { target: [6, 0, 158], height: 480, azimuth: 4, elevation: 10 } };
}
