/*
 * Creates the objects, sounds, animations and states that the interactions of the stage work on,
 * and registers shared ones with the sample's library. Textures are loaded and variables declared
 * first, because the props show or read them; animations and references follow, as they point to
 * props that must exist. The result bundles the objects themselves with `refs`, and `Cast` is
 * derived from it, so a new entry is typed without further work.
 */
import { QeltEvent } from "../../engine/core/model/qeltEvent";
import { InteractionGroup } from "../../engine/interactions/model/interactionGroup";
import { createInteractionPropertyObject as ref } from "../../engine/interactions/model/objectReference";
import { TransformationState } from "../../engine/interactions/transitions/transformationState";
import { PrimitiveCone } from "../../engine/objects/primitives/primitiveCone";
import type { Plugin } from "../../engine/scene/plugin/plugin";
import { PluginSelection } from "../../engine/scene/selection/pluginSelection";
import { refer } from "../../sampleProjects/kit/actions";
import { vector } from "../../sampleProjects/kit/curves";
import { matte, palette, satin } from "../../sampleProjects/kit/materials";
import { lettering, painted, variants } from "../../sampleProjects/kit/objects";
import type { Sample } from "../../sampleProjects/kit/sample";
import { tune } from "../../sampleProjects/kit/tune";
import { ball, block, cube, poster, printed, readTexture, solid } from "./exhibits";

/** Longer than any test. */
export const FOREVER = 10_000;

/**
 * Returns the object itself with its own type, so that naming fits into an expression.
 */
function named<Kind extends Plugin>(name: string, object: Kind): Kind {
  object.setName(name);
  return object;
}

const cone = () =>
  solid(new PrimitiveCone(), { coneRadiusBottom: 30, coneRadiusSegments: 12, roundnessEnabled: false });

export type Cast = Awaited<ReturnType<typeof createCast>>;

/** Creates what the interactions act on. `refs` holds references to it, as actions and conditions take them. */
export async function createCast(sample: Sample) {
  const { library } = sample;
  const [gif, lottie, video, image] = await Promise.all(
    ["moving.gif", "moving.json", "silent.mp4", "quadrants.png"].map(readTexture),
  );
  // Formulas among the props read these by name: the bar's height and colour, and the lettering.
  const [height, word, tint] = [
    sample.variable("height", 60),
    sample.variable("word", '"A"'),
    sample.variable("tint", "#8040c0"),
  ];
  const [red, green, blue] = palette(satin, { Red: "#e02020", Green: "#20b040", Navy: "#2030c0" });
  const blank = matte("Blank", "#c0c0c0");
  const shapes = [named("Cube", cube()), named("Ball", ball()), named("Spike", cone())];
  const props = {
    Switcher: variants("Switcher", ...shapes),
    Chameleon: painted(cube(), "Chameleon", [red, green, blue]),
    Blinker: cube(),
    Runner: cube(),
    Hopper: cube(),
    Watcher: cone(),
    Target: cube(),
    Bar: block([60, 60, 100], satin("Tinted", "tint")),
    // biome-ignore lint/suspicious/noTemplateCurlyInString: a formula of the project
    Word: lettering("${word}", blue, { amount: 10, curveSegments: 3 }),
    Easel: poster(blank),
    GIF: poster(printed(gif)),
    Lottie: poster(printed(lottie)),
    Video: poster(printed(video)),
  };
  // Component 2 is z. With the starting value 60 the scale is 1, and with 80 it is 1.33.
  props.Bar.scale.getAllComponents()[2].input = "height / 60";

  const pair = new PluginSelection("Pair", null, [props.Blinker, props.Chameleon]);
  const [ping, folder] = [new QeltEvent("ping"), new InteractionGroup("Lamps")];
  const [song, click] = [tune("Song", 0.1, [0, 4]), tune("Click", 0, [12])];
  // `raised` has the height of 50 that the test expects after the transition. `grabbed` gets no
  // fixed position here and takes the pointer as its target.
  const [raised, far, grabbed] = ["Raised", "Far", "Grabbed"].map((name) => new TransformationState(name));
  raised.setPosition(vector([0, 0, 50]));
  far.setPosition(vector([0, 0, 1]));
  grabbed.setTarget("Pointer");
  library.pluginSelections.add(pair);
  library.qeltEventLibrary.add(ping);
  library.interactions.addGroup(folder);
  for (const sound of [song, click]) library.soundLibrary.add(sound);
  // biome-ignore format: one track per line
  const run = sample.animation("Run", [props.Runner, "position_z", [[0, 0], [0.02, 40], [FOREVER, 40]]]);
  // biome-ignore format: one track per line
  const turn = sample.animation("Turn", [props.Runner, "euler_y", [[0, 0], [0.05, 45]]]);

  // Names and list have to keep the same order, here and in the three lines of references below.
  const [switcher, chameleon, blinker, hopper, watcher] = [
    props.Switcher,
    props.Chameleon,
    props.Blinker,
    props.Hopper,
    props.Watcher,
  ].map(refer);
  // `long` holds its last value until FOREVER and so is still playing when a test looks, while
  // `short` ends at 0.05 and can be seen as finished.
  const [long, short] = [run, turn].map((animation) => ref("ANIMATION", animation));
  // The order isn't that of loading: `once` is the Lottie file, which stands second there.
  const [loop, film, once] = [gif, video, lottie].map((texture) => ref("TEXTURE_ANIMATION", texture));
  const [music, noise] = [song, click].map((sound) => ref("SOUND", sound));
  const refs = { switcher, chameleon, blinker, hopper, watcher, long, short, loop, film, once, music, noise };
  return {
    props,
    shapes,
    green,
    blue,
    blank,
    image,
    height,
    word,
    tint,
    pair,
    ping,
    folder,
    raised,
    far,
    grabbed,
    refs,
  };
}
