/*
 * Builds a speaker from lathed, swept and cloned meshes, and returns the backdrop and camera for
 * it. The beat and the notes feed both the tune and the animation's keyframes, so sound and
 * movement keep the same time. One sample variable moves a clipping plane, which opens the shell
 * onto the cone, cells and board inside. The song and the animation have to exist before the click
 * and button actions that refer to them.
 */
import { Vector3 } from "../../engine/core/math";
import { LinearCloner } from "../../engine/modifiers/cloners/linearCloner";
import { ClippingPlane } from "../../engine/objects/clipping/clippingPlane";
import { action, play } from "../kit/actions";
import { oval, path, profile, SMOOTH } from "../kit/curves";
import { brass, cloth, glowing, leather, matte, metal, palette, satin } from "../kit/materials";
import { around, at, group, mesh, nest, painted } from "../kit/objects";
import type { Sample, Track } from "../kit/sample";
import type { Studio } from "../kit/studio";
import { block, disc, lathe, place, ring, sweep } from "../kit/surfaces";
import { tune } from "../kit/tune";
import { slider, swatches } from "../kit/widgets";

const BEAT = 0.3;
/**
 * The number of notes also sets the length of the dance: 12 notes of 0.3 end at 3.6.
 */
const NOTES = [-9, -2, 3, 7, 5, -2, 2, 5, 10, 7, 5, 3];

function insides() {
  const cone = lathe(profile([33, 0], [31, 3, SMOOTH], [28, 0], [11, -8], [7, -3, SMOOTH], [0, -3]), 48);
  const driver = group(
    "Driver",
    mesh("Cone", satin("Paper", "#2a2a2c"), cone),
    mesh(
      "Basket",
      metal("Copper", "#e39a72"),
      ring(34, 2),
      lathe(profile([0, -34], [17, -34, 2], [17, -18], [34, -1]), 32),
    ),
  );
  // The cell sits at x -19 and the step is 19, so the three copies stand at -19, 0 and 19. Another
  // count needs another start to stay centred.
  const cells = new LinearCloner(undefined, "Cells");
  Object.assign(cells.settings, { count: 3, stepOffset: new Vector3(19, 0, 0) });
  const board = mesh("Board", satin("Circuit board", "#1f6b4c"), disc(42, 12, 16, 0.3));
  nest(cells, at(mesh("Cell", satin("Cell", "#e2a63a"), disc(8.5, 16, 46, 1.5, 24)), [-19, -14, 0]));
  return group("Insides", at(driver, [0, -18, 86], [90, 0, 0]), cells, board);
}

/** An animation with sound, cloners, and a cut-away that a slider opens. */
export default function speaker(sample: Sample): Studio {
  // The section's formula finds this variable by the name "cut", so the two have to be renamed
  // together.
  const cut = sample.variable("cut", 0);
  const aluminium = metal("Aluminium", "#9a9c9c", 62);

  const cloths = palette((name, color) => cloth(name, color, 1.25), {
    Pine: "#4f8274",
    Ash: "#c9c6c0",
    Clay: "#d9805c",
    Night: "#3c4660",
  });
  const sleeve = mesh(
    "Sleeve",
    cloths,
    lathe(profile([47, 12], [53, 12, 6], [53, 128, 5], [47, 128, 0.2], [47, 12.2], [47, 12])),
  );
  // Slightly domed: a flat lid would reflect a lamp all over at once. The dial and the sleeve touch it without a gap or
  // an overlap that would show where all three are cut.
  const lid = lathe(
    profile([0, 128.02], [51.5, 128.02, 2.5], [51.5, 134.4, 2.5], [34, 136, SMOOTH], [29, 136], [0, 136]),
  );
  const shell = group("Shell", sleeve, mesh("Top", aluminium, lid));
  const dial = group(
    "Dial",
    mesh(
      "Knob",
      aluminium,
      lathe(
        profile([0, 136.02], [28, 136.02], [28, 145, 1.5], [24, 145, 1], [12, 143.5, SMOOTH], [0, 143.5]),
      ),
    ),
    around(60, mesh("Knurl", aluminium, place(block([1.6, 1.5, 6.4], 0.5), [28, 0, 140]))),
    mesh("Mark", satin("Signal", "#e2622f"), place(disc(2, 143, 145, 0.4, 16), [0, -19, 0])),
  );
  const light = glowing(matte("Light", "#ffb765"), "#ffb765", 90);
  const lights = around(24, mesh("Light", light, place(disc(1.3, 135, 136.4, 0.4, 10), [39, 0, 0])));
  const strap = path(
    [53, 0, 112],
    [58, 0, 110, SMOOTH],
    [86, 0, 84, SMOOTH],
    [80, 0, 48, SMOOTH],
    [56, 0, 70, SMOOTH],
    [54.5, 0, 116],
  );
  const loop = group(
    "Loop",
    mesh(
      "Strap",
      leather("Leather", "#b9733f"),
      sweep(strap, oval(1.2, 8, 5, 20), { up: [0, 1, 0], cap: 2 }),
    ),
    mesh("Rivet", brass(), place(disc(4, 0, 7, 1, 24), [53, 0, 110], [0, 90, 0])),
  );
  const foot = mesh(
    "Foot",
    matte("Rubber", "#232425"),
    lathe(profile([0, 0], [46, 0, 3], [49, 11.9, 1], [0, 11.9])),
  );
  const body = group("Speaker", foot, nest(shell, dial, lights), loop, insides());

  const section = at(painted(new ClippingPlane(), "Section", matte("Cut", "#d9d4ca")), [0, 0, 0], [90, 0, 0]);
  // Limits the cut to the sleeve and the lid. Dial, lights, foot, loop and insides are outside
  // this group and stay whole.
  section.settings.targetSelection = shell;
  // At 0 the plane stands at y -55, just clear of the sleeve's radius of 53; at 100 it reaches y 0
  // and runs through the axis. A wider shell needs other numbers here.
  section.setPositionComponentFromExp("cut * 0.55 - 55", "position_y");
  sample.add(body, section);

  const song = tune("Morning", BEAT, NOTES);
  sample.library.soundLibrary.add(song);
  const end = NOTES.length * BEAT;
  // A beat gives two keys: rest at its start, and a stretch of 2.5 % a quarter of a beat later.
  // Beat 1 gives 1 at 0.3 and 1.025 at 0.375. The track adds a last key that brings the body back
  // to 1.
  const pulse = NOTES.flatMap((_, beat) => [
    [beat * BEAT, 1] as const,
    [(beat + 0.25) * BEAT, 1.025] as const,
  ]);
  // biome-ignore format: one track per line
  const tracks: Track[] = [
    [body, "scale_z", [...pulse, [end, 1]]],
    [dial, "euler_z", [[0, 0], [0.8, -140], [end, -140], [end + 0.8, 0]]],
    [lights, "euler_z", [[0, 0], [end + 0.8, -180]]],
  ];
  // The dial is back at 0 at 4.4, just as the ring of 24 lights completes its half turn.
  const dance = sample.animation("Play", ...tracks);
  // A sound that is played again would start over itself.
  const startAnew = () => [action("SOUND_STOP", { type: "SOUND", data: song }), play(song), play(dance)];
  sample.onClick(dial, ...startAnew());
  sample.panel("Sonde", "Plays for 20 hours on a charge.", () => [
    swatches("Cloth", sleeve),
    slider("Look inside", cut, { min: 0, max: 100 }),
    sample.button("Play a tune", ...startAnew()),
  ]);
  return { backdrop: "#b4c0bf", view: { target: [6, 0, 68], height: 240, azimuth: 20, elevation: 20 } };
}
