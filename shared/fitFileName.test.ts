/*
 * Checks the shortening of names to 200 bytes.
 */
import { expect, it } from "vitest";
import { fitFileName } from "./fitFileName";

// The dated ending takes 15 bytes, leaving 185: 61 characters of 3 bytes, the cut one dropped.
it.each([
  ["Chair.glb", undefined, "Chair.glb"],
  ["", undefined, ""],
  [`${"x".repeat(250)}.glb`, undefined, `${"x".repeat(196)}.glb`],
  [`${"x".repeat(250)} v1.2 of the chair`, undefined, "x".repeat(200)],
  [`${"椅".repeat(90)} 2026-05-11.png`, " 2026-05-11.png", `${"椅".repeat(61)} 2026-05-11.png`],
])("makes %j (ending %j) fit", (name, ending, fitting) => {
  expect(fitFileName(name, ending)).toBe(fitting);
});
