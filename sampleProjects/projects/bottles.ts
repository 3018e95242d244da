/*
 * Models two insulated bottles with caps and binds their looks to a panel. flask returns its
 * painted body apart from its full list of parts, so that the swatches can target the body while
 * the steel trim keeps its material. The text field changes a variable that the lettering reads
 * through a formula, and the object switcher picks one of the two caps on the large bottle.
 */
import type { MaterialPBR } from "../../engine/materials/materialPbr";
import { SVGObject } from "../../engine/objects/svg/svgObject";
import { SVGObjectSettings } from "../../engine/objects/svg/svgObjectSettings";
import { SVGShapes } from "../../engine/objects/svg/svgShapes";
import { oval, path, profile, SMOOTH } from "../kit/curves";
import { ENGRAVING_FONT } from "../kit/engravingFont";
import { matte, palette, satin, steel, wood } from "../kit/materials";
import { around, at, group, lettering, mesh, variants } from "../kit/objects";
import type { Sample } from "../kit/sample";
import type { Studio } from "../kit/studio";
import { block, disc, lathe, lid, place, sweep } from "../kit/surfaces";
import { choice, swatches, textField } from "../kit/widgets";

const COLORS = { Fjord: "#24506a", Rowan: "#dc6a35", Lichen: "#7d9169", Slate: "#35383c" };

const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" width="24" height="20" viewBox="0 0 24 20">
  <path d="M0 20 8.5 4 13 12.5 9 20Z M11.2 20 17 9.2 23 20Z" fill="#f4efe6"/>
  <circle cx="17" cy="3.6" r="2.6" fill="#ffd27a"/>
</svg>`;

function logo(): SVGObject {
  const settings = new SVGObjectSettings();
  Object.assign(settings, {
    data: new SVGShapes(new Blob([LOGO], { type: "image/svg+xml" }), "Fjell"),
    depth: 2.4,
    layerOffset: 0,
  });
  const object = new SVGObject(settings);
  object.setName("Logo");
  return object;
}

/**
 * The steel base ends at [radius, 8], exactly where the coat begins, so both points must change
 * together. At the neck, the steel ring starts at height - 4 and overlaps the coat's end at height
 * - 3.
 */
function flask(colors: MaterialPBR[], radius: number, height: number) {
  const coat = lathe(
    profile([radius, 8], [radius, height - 46, 22], [21, height - 10, 12], [21, height - 3]),
  );
  const body = mesh("Body", colors, coat);
  const trim = mesh(
    "Trim",
    steel(),
    lathe(profile([0, 0], [radius, 0, 6], [radius, 8])),
    disc(21.6, height - 4, height + 2, 0.8),
  );
  return { body, parts: [body, trim] };
}

/**
 * Runs once for each bottle, so each cap has its own meshes and material.
 */
function loopCap() {
  const black = satin("Cap", "#242628");
  // Both ends lie at z = 20, inside the cap that reaches up to 25, so the joints stay hidden.
  const handle = path([-17, 0, 20], [-18, 0, 50, SMOOTH], [18, 0, 50, SMOOTH], [17, 0, 20]);
  // Ribs stand 10 degrees apart. Each is 1.6 deep around x = 23.8, so it reaches 24.6 and shows
  // 0.6 outside the cap's radius of 24.
  const ribs = around(36, mesh("Rib", black, place(block([1.6, 1.8, 15], 0.7), [23.8, 0, 13])));
  return group(
    "Loop",
    mesh("Cap", black, disc(24, 2, 25, 3), sweep(handle, oval(2.8, 5, 3), { up: [0, 1, 0] })),
    ribs,
  );
}

/** Lettering that follows a text field, an SVG logo, and an object switcher. */
export default function bottles(sample: Sample): Studio {
  // The inner quotes belong to the value, which makes it a text in the formula language.
  const name = sample.variable("engraving", '"Rondane"');
  const colors = palette(matte, COLORS);

  const large = flask(colors, 37, 222);
  // The turned shape stops at radius 18.9 and `lid` closes that opening, so both must use the same
  // radius and height.
  const turned = lathe(profile([0, 2], [24, 2, 5], [24, 30, 5], [18.9, 30]));
  const caps = variants("Cap", loopCap(), mesh("Oak", wood("Oak", "#e8be88", 1.6), turned, lid(18.9, 30)));
  // The scale formula below leaves 7 letters at full size and sets 10 letters at 0.8. It skips the
  // y axis, so the depth of the lettering stays the same.
  const engraving = lettering(
    // biome-ignore lint/suspicious/noTemplateCurlyInString: the engine evaluates it
    "${engraving}",
    matte("Engraving", "#f4efe6"),
    { fontSize: 20, amount: 2, textAlign: "LEFT" },
    ENGRAVING_FONT,
  );
  // Long names are set smaller, to stay on the bottle.
  for (const axis of ["scale_x", "scale_z"])
    engraving.setScaleComponentFromExp("IF(LEN(engraving) > 8, 8 / LEN(engraving), 1)", axis);
  // Both bottles share the same material instances. Swapping the first two gives the small one a
  // different first entry.
  const small = flask([colors[1], colors[0], ...colors.slice(2)], 41, 156);
  // The caps sit at 222 and 156, the heights given to flask. Lettering and logo start inside the
  // radii, at 35.3 of 37 and 38.8 of 41, so that no gap opens behind them on the curved wall.
  sample.add(
    at(
      group("Large", ...large.parts, at(caps, [0, 0, 222]), at(engraving, [6, -35.3, 26], [0, -90, 0])),
      [-50, 16, 0],
      [0, 0, 12],
    ),
    at(
      group(
        "Small",
        ...small.parts,
        at(loopCap(), [0, 0, 156], [0, 0, 25]),
        at(logo(), [0, -38.8, 66], [90, 0, 0]),
      ),
      [52, -18, 0],
      [0, 0, 6],
    ),
  );

  sample.panel("Rondane", "Cold for a day, hot for twelve hours.", () => [
    swatches("750 ml", large.body),
    swatches("500 ml", small.body),
    choice("750 ml · cap", caps),
    textField("Lettering · Latin, Greek, Cyrillic", name),
  ]);
  return { backdrop: "#c9bfae", view: { target: [0, 0, 128], height: 370, azimuth: 10, elevation: 9 } };
}
