/*
 * Checks the total and the sorting of the statistics with small numbers.
 */
import { expect, it } from "vitest";
import { FileStatisticsTracker } from "./fileStatisticsTracker";

it("adds up and sorts what a save writes", () => {
  const tracker = new FileStatisticsTracker();
  tracker.geometries.push(["a", 10], ["b", 30], ["c", 10]);
  const texture = { name: "t", filesize: 100, width: 1, height: 1 };
  tracker.textures.push({ ...texture, filesize: 0 }, texture);
  tracker.environment = 1000;
  for (const sizes of [tracker.uv1s, tracker.fonts, tracker.sounds, tracker.datasets]) sizes.push(["x", 1]);
  // Geometries give 50, textures 100, the environment 1000 and the four other lists 1 each.
  expect(tracker.getTotalSize()).toBe(1154);

  tracker.sortBySize();
  // "a" stays ahead of "c", as sorting keeps the order of equal sizes.
  expect(tracker.geometries.map(([name]) => name)).toEqual(["b", "a", "c"]);
  expect(tracker.textures.map(({ filesize }) => filesize)).toEqual([100, 0]);
});
