/*
 * Checks the messages that are put together from parts: inserted values must come out as escaped
 * text while the messages' own line breaks stay markup, and optional parts must vanish when they
 * are missing or zero.
 */
import { expect, it } from "vitest";
import { notifications } from "./notifications";

const { DATA, IMPORT } = notifications;

it("inserts names and messages as text", () => {
  expect(IMPORT.WARNING.GEOMETRY.text("<img src=x onerror='a'>", "a & b")).toBe(
    'Geometry for object "&lt;img src=x onerror=&#39;a&#39;&gt;" failed to load. <br />a &amp; b',
  );
  // These functions don't use `this`, so they can be taken out of their object.
  const { assetLine, multipleAssetsLine } = DATA.MODEL.SAVE_BINARY_UPLOAD_RECOVERY;
  expect([
    assetLine("<a>"),
    assetLine("a", "b"),
    multipleAssetsLine(["a", "<b>"], 3),
    multipleAssetsLine(["a"], 0),
  ]).toEqual(["&lt;a&gt;", "a<br />b", "a, &lt;b&gt;, and 3 more", "a"]);
});

it("leaves out what isn't known", () => {
  // The missing reason still leaves a line break and indentation at the end, hence the pattern for
  // trailing whitespace.
  expect(DATA.EMBED.SAVE.text()).toMatch(/^Embed will not continue\.\s+$/);
  expect(DATA.EMBED.SAVE.text("gone")).toMatch(/^Embed will not continue\.\s+<br \/>Error: gone$/);
  expect(IMPORT.GLB.FAILED.NO_GEOMETRY.text()).toBe("There is no geometry for a node. Skipping this node.");
});

it("counts what an import lost", () => {
  // The arguments are faces, then normals, but the text lists normals first.
  const warning = IMPORT.OBJ.WARNING.textGeometry;
  expect([warning(0, 0), warning(1, 2)]).toEqual([
    "Warning: Importer found",
    "Warning: Importer found</br>- 2 invalid normals which were replaced with zero vector.</br>- 1 invalid face which was skipped. The number of indices must be at least 3 to form a face.",
  ]);
  // A Set keeps the order of insertion, so the names come out in the order given.
  expect(IMPORT.WARNING.ANIMATION.text({ skins: true, targets: new Set(["Arm", "Leg"]) })).toBe(
    "Imported file contains unsupported skeletal animations. Following nodes have been removed or converted to groups:<br />Arm <br />Leg",
  );
});
