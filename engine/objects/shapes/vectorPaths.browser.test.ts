/*
 * Checks the size limit on outlines in a real browser, where the library behind offsetting is
 * loaded.
 */
import { expect, it } from "vitest";
import { Vector2 } from "../../core/math";
import { AppContext } from "../../core/settings/appContext";
import { offsetOutlines } from "./vectorPaths";

it("refuses an outline so large that measuring it would never end", async () => {
  new AppContext({ origin: "", assetsPath: `${location.origin}/zintara/assets` });
  const triangle = (size: number) => [[new Vector2(), new Vector2(size, 0), new Vector2(0, 100)]];
  await expect(offsetOutlines(triangle(1e308), 1)).rejects.toThrow("too large");
  // A rejected outline leaves the library usable for the next one.
  expect(await offsetOutlines(triangle(100), 1)).toHaveLength(1);
});
