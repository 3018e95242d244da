/*
 * Builds a helmeted figure that looks around, blinks and smiles when the hat or a button is
 * clicked. Two bones carry it: chest is the parent of head, and skull, face, straps and hat hang
 * rigidly from head. The bust is one skin shared between both bones, so the neck bends when head
 * turns. The face has two morph targets, whose weights the animation drives by index. Bones must
 * be placed before bust runs, because it records their matrices as the rest pose.
 */
import { Vector3 } from "../../engine/core/math";
import { Bevel } from "../../engine/modifiers/bevel/bevel";
import { BooleanOperator } from "../../engine/modifiers/mesh/boolean/booleanOperator";
import { PrimitiveBox } from "../../engine/objects/primitives/primitiveBox";
import { BoneObject } from "../../engine/scene/meshes/boneObject";
import { BufferObject } from "../../engine/scene/meshes/bufferObject";
import { SkinJoint } from "../../engine/scene/meshes/skinJoint";
import { play } from "../kit/actions";
import {
  dome,
  oval,
  type Point,
  profile,
  resample,
  SMOOTH,
  smoothstep,
  steps,
  times,
  vector,
} from "../kit/curves";
import { leather, matte, palette, satin } from "../kit/materials";
import { at, group, mesh, nest, painted } from "../kit/objects";
import type { Sample } from "../kit/sample";
import type { Studio } from "../kit/studio";
import {
  ball,
  block,
  lathe,
  mirrored,
  place,
  ring,
  type Surface,
  stretch,
  sweep,
  warp,
} from "../kit/surfaces";
import { toGeometry } from "../kit/toGeometry";
import { swatches } from "../kit/widgets";

/**
 * The slab has this height and the bust's outline starts at it, so the two stay in contact when it
 * changes.
 */
const PLINTH = 30;
const NECK = 150;
/** The middle of the head above its bone, and its radii. */
const HEAD: Point = [0, -6, 84];
const SKULL: Point = [78, 88, 94];

/** The point of the skull in a direction from its middle, raised by `lift`. */
function onSkull(direction: Point, lift = 0): Vector3 {
  // Scaling the unit vector by the radii puts the point exactly on the ellipsoid. Direction [0,
  // -1, 0] gives [0, -94, 84]: 88 forward from the middle at y = -6. The result is relative to the
  // head bone.
  return vector(direction).normalize().multiply(vector(SKULL).addScalar(lift)).add(vector(HEAD));
}

/** Eyes and mouth; `blink` and `smile` go from 0 to 1. */
function features(blink: number, smile: number): Surface {
  // A blink flattens the eye from 7.5 to 1.2 in height and widens it from 5.6 to 7.1. The segment
  // counts here and in the lips must not depend on `blink` or `smile`, since face pairs vertices
  // by index.
  const eye = place(
    stretch(ball(1, 16), [5.6 + 1.5 * blink, 3, 7.5 - 6.3 * blink]),
    onSkull([0.38, -1, 0], -0.5).toArray(),
    [0, 0, 22],
  );
  // A smile widens the mouth from 0.2 to 0.33 and bends it: the corners rise from -0.45 to -0.4
  // while the middle sinks from -0.5 to -0.56.
  const lips = steps(12, (t) => {
    const across = 2 * t - 1;
    return onSkull([
      across * (0.2 + 0.13 * smile),
      -1,
      -0.5 - 0.06 * smile + across ** 2 * (0.05 + 0.11 * smile),
    ]);
  });
  return [...mirrored(eye), ...sweep(lips, 1.8, { cap: 1.8 })];
}

/** Its morph targets are a blink and a smile. */
function face(): BufferObject {
  const geometry = toGeometry(features(0, 0));
  // Targets hold offsets from the resting face, not positions. Their order fixes the animation's
  // names: Blink is morph_weight_0 and Smile is morph_weight_1.
  geometry.morphTargets = Object.entries({ Blink: features(1, 0), Smile: features(0, 1) }).map(
    ([name, shape]) => ({
      name,
      positions: toGeometry(shape).vertices.map((value, i) => value - geometry.vertices[i]),
    }),
  );
  geometry.morphWeights = [0, 0];
  return Object.assign(painted(new BufferObject(geometry), "Face", satin("Ink", "#2b2220")), {
    morphWeights: [0, 0],
  });
}

/** Shoulders and neck, skinned to follow the head more the higher up they are. */
function bust(chest: BoneObject, head: BoneObject): BufferObject {
  // Resampling gives the neck enough rows of vertices to bend smoothly, as skinning moves nothing
  // but vertices.
  const outline = resample(
    profile([60, PLINTH], [64, 92, SMOOTH], [36, 112, SMOOTH], [35, 150], [38, 190]),
    32,
  );
  // Stretches x alone, by 1.85 at z = 70 and below, fading to 1 at 125. The shoulders become broad
  // while the neck stays round.
  const shape = warp(lathe(outline, 48), (point) =>
    point.setX(point.x * (1 + 0.85 * smoothstep(125, 70, point.z))),
  );
  const geometry = toGeometry(shape);
  // Vertices are a flat list of x, y, z, so 3 * i + 2 is a height. The head's share is 0 up to 90,
  // a half at 127.5 and 1 from 165 on.
  const shares = times(geometry.vertices.length / 3, (i) =>
    smoothstep(90, 165, geometry.vertices[3 * i + 2]),
  );
  // Four slots per vertex: 0 and 1 index [chest, head] in skinJoints below, and the last two carry
  // no weight. The weights of a vertex add up to 1.
  geometry.joints = new Uint16Array(shares.flatMap(() => [0, 1, 0, 0]));
  geometry.jointWeights = new Float32Array(shares.flatMap((share) => [1 - share, share, 0, 0]));
  const body = new BufferObject(geometry);
  // The inverse matrix undoes the bone's resting place, so the skin is undeformed until a bone
  // moves.
  body.skinJoints = [chest, head].map(
    (bone) => new SkinJoint(bone.getName(), bone, bone.getMatrix().invert()),
  );
  return body;
}

function plinth(): Bevel {
  const slab = painted(new PrimitiveBox(), "Slab", matte("Stone", "#d8d4cc"));
  Object.assign(slab.settings, { boxDimensions: new Vector3(262, 156, PLINTH), roundnessEnabled: false });
  const bevel = new Bevel(undefined, "Plinth");
  Object.assign(bevel.settings, { amount: 7, segments: 0 });
  return nest(bevel, slab);
}

/** A skinned and morphing figure on a bevelled plinth, and vents that a boolean cuts. */
export default function helmet(sample: Sample): Studio {
  const clay = matte("Clay", "#d9c3ab");
  const foam = matte("Foam", "#26292b");
  const hide = leather("Leather", "#9c5c34");

  const paints = palette(satin, { Fjord: "#2c5d70", Chalk: "#ece6d8", Rowan: "#d0552f", Lichen: "#8b9c74" });
  // Runs down the inner dome, out across the rim from 83 to 95 and up the outer dome, which gives
  // the shell a real thickness for the vents to cut through.
  const section = [...dome(82, 78, 1).toReversed(), ...profile([83, 0], [95, 0]), ...dome(96, 94, 1)];
  // Shell and liner share this stretch, so they keep fitting each other.
  const lengthen = (part: Surface) => stretch(part, [1, 1.17, 1]);
  const shell = mesh("Shell", paints, lengthen(lathe(section)));
  // Each cutter runs from 55 to 120 from the centre, right through the wall. The outer slots are
  // shorter: 76 in the middle, 58.4 at 44 degrees.
  const slots = [-44, -22, 0, 22, 44].map((angle) =>
    place(
      sweep(profile([0, 55], [0, 120]), oval(6, 76 - 0.4 * Math.abs(angle), 4, 32), {
        up: [0, 1, 0],
        cap: 1,
      }),
      [0, -4, 0],
      [0, angle, 0],
    ),
  );
  // Moves the disc forward and bends it: the sides droop by x² / 900, which is 4 at x = 60, and
  // the front slopes down by 0.16 per unit.
  const peak = warp(lathe(profile([0, -2], [70, -2, 2], [70, 2, 2], [0, 2]), 48), (point) =>
    point.set(point.x, point.y - 72, point.z - point.x ** 2 / 900 + 0.16 * point.y + 6),
  );
  const hat = group(
    "Helmet",
    nest(new BooleanOperator(undefined, "Vented shell"), mesh("Vents", foam, ...slots), shell),
    mesh("Liner", foam, lengthen([...lathe(dome(92, 90), 32), ...ring(90, 6.5, -1)])),
    mesh("Peak", hide, peak),
  );

  // `from` sets where the strap starts, and its effect fades out by t = 0.5, so front and rear
  // straps merge below that point. At t = 1 the direction is about [0, -0.42, -1.05], where the
  // mirrored halves meet under the buckle.
  const strap = (from: number) =>
    sweep(
      steps(24, (t) =>
        onSkull(
          [
            Math.cos(1.75 * t - 0.18),
            -0.42 * t + from * smoothstep(0.5, 0, t),
            0.42 - 1.47 * Math.sin((Math.PI / 2) * t),
          ],
          1.5,
        ),
      ),
      oval(1, 5, 5),
      { up: [0, 1, 0] },
    );
  // A lift of -2 sinks the nose into the skull, so no gap shows around it.
  const nose = place(stretch(ball(1), [10, 11, 13]), onSkull([0, -1, -0.2], -2).toArray());
  const expression = face();
  const head = nest(
    at(new BoneObject("Head"), [0, 0, NECK]),
    mesh("Skull", clay, place(stretch(ball(1, 56), SKULL), HEAD), nose),
    expression,
    mesh(
      "Straps",
      hide,
      mirrored([...strap(-0.3), ...strap(0.5)]),
      place(block([22, 14, 6], 2), onSkull([0, -0.42, -1.05], 3).toArray(), [-22, 0, 0]),
    ),
    at(hat, [0, 0, 112], [-11, 0, 0]),
  );
  const chest = nest(new BoneObject("Chest"), head);
  sample.add(plinth(), chest, painted(bust(chest, head), "Bust", clay));

  // biome-ignore format: one track per line
  const lookAround = sample.animation(
    "Look both ways",
    [head, "euler_z", [[0, 0], [0.8, -38], [1.3, -38], [2.3, 62], [2.8, 62], [3.5, 28], [4.6, 28], [5.4, 0]]],
    [head, "euler_x", [[3.4, 0], [3.8, 11], [4.2, -3], [4.6, 0]]],
    [expression, "morph_weight_0", [[1.4, 0], [1.55, 1], [1.75, 0], [3.6, 0], [3.8, 1], [4.1, 0]]],
    [expression, "morph_weight_1", [[3, 0], [3.6, 1], [4.8, 1], [5.4, 0]]],
  );
  sample.onClick(hat, play(lookAround));
  sample.panel("Bris", "City helmet with a leather peak.", () => [
    swatches("Shell", shell),
    sample.button("Look both ways", play(lookAround)),
  ]);
  return { backdrop: "#c4bcab", view: { target: [0, -10, 166], height: 490, azimuth: 32, elevation: 14 } };
}
