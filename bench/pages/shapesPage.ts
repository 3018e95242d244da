/*
 * Times the making of extruded SVG paths, 3D text and splat objects, each against a peer job. The
 * exported functions prepare their input first and then hand two jobs to compare, which reports
 * the best time of the first and its ratio to the peer. The peers are three's loader and
 * extrusion, a full build of the same text, and a bare copy of the splat bytes. The app context is
 * created as the module loads, before a measurement can start.
 */
import { ExtrudeGeometry } from "three";
import { SVGLoader } from "three/examples/jsm/loaders/SVGLoader.js";
import { MersenneTwister } from "../../engine/core/math/mersenneTwister";
import { AppContext } from "../../engine/core/settings/appContext";
import { GaussianSplatObject } from "../../engine/objects/splats/gaussianSplatObject";
import { allocateSplats } from "../../engine/objects/splats/splatData";
import { SVGObject } from "../../engine/objects/svg/svgObject";
import { SVGShapes } from "../../engine/objects/svg/svgShapes";
import { createTestFont } from "../../engine/objects/text/testing/testFont";
import { Text3D } from "../../engine/objects/text/text3D";
import { Text3DSettings } from "../../engine/objects/text/text3DSettings";
import { packSplatBinary, unpackSplatBinary } from "../../engine/serialization/splats/splatBinary";
import { compareTimes } from "../support/compareTimes";

type Line = [name: string, value: string];

const ROUNDS = 5;
const DEPTH = 5;
const CURVE_SEGMENTS = 12;

new AppContext({ origin: "", assetsPath: "/assets" });

/** Runs the two jobs in turns, and compares their best times. */
async function compare(
  name: string,
  peerName: string,
  job: () => unknown,
  peer: () => unknown,
): Promise<Line[]> {
  // Best times of 30 ms and 20 ms give the lines "30.0 ms" and "1.50".
  const best = await compareTimes([job, peer], ROUNDS);
  return [
    [name, `${best[0].toFixed(1)} ms`],
    [`${name} against ${peerName}`, (best[0] / best[1]).toFixed(2)],
  ];
}

/** Blobs of curves and lines in many colours; every fourth has a hole. */
function createDrawing(pathCount: number): string {
  // The fixed seed gives the same drawing in each run of the benchmark.
  const random = new MersenneTwister(1);
  const paths = Array.from({ length: pathCount }, (_, i) => {
    const [x, y, r] = [50 + 900 * random.random(), 50 + 900 * random.random(), 5 + 20 * random.random()].map(
      Math.round,
    );
    // A square of 4 by 4 around the centre. It runs down, right and up, against the direction of
    // the outline, so the nonzero fill rule cuts it out as well. The radius is at least 5, which
    // leaves room for it.
    const hole = i % 4 === 0 ? `M${x - 2} ${y - 2}v4h4v-4z` : "";
    const outline = `M${x - r} ${y}c0 ${-r} ${r / 2} ${-r} ${r} ${-r}q${r} 0 ${r} ${r}l${-r / 3} ${r / 2}c${-r / 2} ${r} ${-r} ${r / 2} ${-1.5 * r} 0z`;
    return `<path fill="hsl(${i % 360}, 60%, 50%)" d="${outline}${hole}"/>`;
  });
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1000 1000">${paths.join("")}</svg>`;
}

export function measureSvg(): Promise<Line[]> {
  const file = new Blob([createDrawing(2000)]);
  // Object and shapes are made anew in each run, so a run can't start from what an earlier one
  // built in them.
  const ours = () => {
    const object = new SVGObject();
    Object.assign(object.settings, {
      data: new SVGShapes(file, "Drawing"),
      depth: DEPTH,
      curveSegments: CURVE_SEGMENTS,
    });
    return object.waitTillReady();
  };
  const options = { depth: DEPTH, curveSegments: CURVE_SEGMENTS, bevelEnabled: false };
  // Reading the text from the blob belongs to the job, since ours is given the blob too.
  const three = async () =>
    new SVGLoader()
      .parse(await file.text())
      .paths.map((path) => new ExtrudeGeometry(path.toShapes(), options));
  return compare("SVG of 2,000 paths", "three", ours, three);
}

export async function measureText(): Promise<Line[]> {
  const font = createTestFont();
  const input = `${"The quick brown fox jumps over the lazy dog.\n".repeat(5)}Pack my box with five jug`; // 200 letters
  const build = async () => {
    const text = new Text3D(new Text3DSettings().applySettings({}, font), input);
    await text.waitTillReady();
    return text;
  };
  const text = await build();
  // Letters are taken from the end, S first. There must be at least as many as there are runs:
  // once the nine are used up, pop returns undefined and that word would end the text.
  const unseen = [..."BCDEGOQRS"]; // each change needs a letter that isn't built yet
  const change = () => {
    // Replaces the last letter of the original input, so the length stays the same and each change
    // swaps just one letter.
    text.settings.expressionInput = input.slice(0, -1) + unseen.pop();
    return text.waitTillReady();
  };
  return compare("text with one letter changed", "the whole text", change, build);
}

export function measureSplats(): Promise<Line[]> {
  const [splats, random] = [allocateSplats(1_000_000), new MersenneTwister(1)];
  // Only the positions are filled with random numbers; the rest stays as allocated.
  splats.positions.set(splats.positions.map(() => random.random()));
  const bytes = packSplatBinary(splats);
  // Unpacking is part of the job, while packing happened once beforehand. The ratio tells how many
  // plain copies of the bytes a load costs.
  const load = () => new GaussianSplatObject().setSplatData(unpackSplatBinary(bytes));
  return compare("load 1,000,000 splats", "copying their bytes", load, () => bytes.slice());
}
