/*
 * Builds a table lamp on a plaster board, with a point light under the shade. One brightness
 * variable drives the light's intensity and the glow of the glass through formulas, so the slider
 * and a click on the shade need only change that variable. The parts are modelled with the lamp's
 * base at height 0 and lifted together at the end.
 */
import { Vector3 } from "../../engine/core/math";
import { PointLight } from "../../engine/scene/lights/pointLight";
import { set } from "../kit/actions";
import { dome, profile, SMOOTH } from "../kit/curves";
import { brass, glowing, lacquer, material, matte, palette } from "../kit/materials";
import { at, mesh, rgb } from "../kit/objects";
import type { Sample } from "../kit/sample";
import type { Studio } from "../kit/studio";
import { disc, lathe } from "../kit/surfaces";
import { slider, swatches } from "../kit/widgets";

/**
 * Both the board's thickness and the lift of the parts, so that the board's underside ends up at
 * 0.
 */
const BOARD = 16;

/** The lightest project, which the end-to-end tests open. A slider or a click on the shade changes its light. */
export default function tableLamp(sample: Sample): Studio {
  const brightness = sample.variable("brightness", 80);

  const lacquers = palette(lacquer, {
    Rowan: "#c2452a",
    Pine: "#27493f",
    Honey: "#dba13a",
    Chalk: "#e2dccf",
  });
  const stand = mesh(
    "Stand",
    lacquers,
    lathe(
      profile(
        [0, 5],
        [84, 5, 2],
        [84, 13, 3],
        [38, 26, SMOOTH],
        [14, 110, SMOOTH],
        [17, 205, SMOOTH],
        [44, 268, 2],
        [0, 268],
      ),
      48,
    ),
  );
  // The glow follows the light at a lower figure: brightness 80 gives 59.2, and 100 gives 74.
  const opal = glowing(material("Opal glass", "#b5b1ac", { roughness: 42 }), "#ffe2bb", "brightness * 0.74");
  const shade = mesh(
    "Shade",
    opal,
    lathe([
      ...profile([0, 290], [120, 280, SMOOTH], [152, 243, 3], [160, 243, 3], [160, 248]),
      ...dome(160, 122, 250),
    ]),
  );
  const fittings = mesh(
    "Fittings",
    brass(),
    disc(85, 0, 5),
    disc(15, 370, 375, 1.5, 24),
    disc(6, 374, 388, 3, 24),
  );

  const bulb = at(new PointLight(undefined, "Bulb"), [0, 0, 276]);
  Object.assign(bulb.settings, { intensityInput: "brightness", color: rgb("#ffd6a8"), radius: 40 });
  // Shows how much light falls on it.
  const board = mesh("Board", matte("Plaster", "#c4b3a2"), disc(240, -BOARD, 0, 3, 96));
  const parts = [board, stand, shade, fittings, bulb];
  // Adds to the position a part already has, because the bulb has one of its own: it goes from 276
  // to 292.
  for (const part of parts) part.setPosition(part.getPosition().add(new Vector3(0, 0, BOARD)));
  sample.add(...parts);

  // The starting 80 goes to 100, then clicks cycle through 0, 50 and 100. A slider value of 40 is
  // not above 40, so it goes to 50.
  sample.onClick(shade, set(brightness, "IF(brightness > 90, 0, IF(brightness > 40, 100, 50))"));
  sample.panel("Solveig", "Touch the shade to change its light.", () => [
    swatches("Lacquer", stand),
    slider("Brightness · {brightness} %", brightness, { min: 0, max: 100, step: 5 }),
  ]);
  return {
    backdrop: "#95806f",
    brightness: 0.7,
    environment: "apartment",
    reflectionDetail: 128,
    view: { target: [0, 0, 190], height: 540, azimuth: 20, elevation: 7 },
  };
}
