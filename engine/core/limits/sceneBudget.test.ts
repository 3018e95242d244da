/*
 * Checks what claims are granted while a scene is over its limit and once room returns.
 */
import { expect, it } from "vitest";
import { SCENE_LIMITS, SceneBudget } from "./sceneBudget";

it("lets a part keep or reduce what it has when a scene holds too much", () => {
  const letters = new SceneBudget("letters");
  const [imported, own] = [{}, {}];
  letters.hold(own, 100);
  letters.hold(imported, SCENE_LIMITS.letters);
  // 100,100 of 100,000 are held, so a claim gets at most what its holder has: after 50, asking for
  // 60 gives 50.
  expect([200, 100, 50, 60].map((amount) => letters.claim(own, amount))).toEqual([100, 100, 50, 50]);
  letters.release(imported);
  expect(letters.claim(own, 200)).toBe(200);
});
