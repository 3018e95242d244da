/*
 * Checks what bake settings and shadows announce through their change signals. Each test records a
 * signal, changes the object by setters and by copies, and compares the list of announcements.
 * Taking the list also empties it, so each expectation covers only what came since the one before.
 */
import { expect, test } from "vitest";
import { Vector3 } from "../core/math";
import { recordChanges } from "../core/testing/recordChanges";
import { DirectionalShadow, Shadow } from "./environment/shadow";
import {
  AmbientOcclussionMapBakerSettings,
  LightMapBakerSettings,
  TextureBakerResolutions,
} from "./textureBakeSettings";

test("bake settings emit what has changed, and copies only that something has", () => {
  const occlusion = new AmbientOcclussionMapBakerSettings();
  const takeOcclusionTypes = recordChanges(occlusion.sigChange, ({ type }) => type);
  occlusion.sampleCount = 64;
  occlusion.unwrap = true;
  occlusion.useUV0 = true;
  occlusion.resolution = TextureBakerResolutions.RESOLUTION_1024;
  occlusion.quality = "DRAFT";
  occlusion.sampleCount = 128;
  occlusion.denoiser = false;
  occlusion.radius = 10;
  occlusion.hasUV1 = true;
  // The first assignment repeats the default of 64 and emits nothing. The others give one type
  // each in the order of assignment, with 8 for hasUV1 because 7 means several at once.
  expect(takeOcclusionTypes()).toEqual([0, 1, 2, 3, 4, 5, 6, 8]);

  const clone = occlusion.clone();
  expect([clone.equals(occlusion), clone.radius, clone.resolution]).toEqual([true, 10, "1024"]);
  clone.radius = 20;
  expect(occlusion.radius).toBe(10);
  occlusion.copy(clone);
  // The second copy finds equal values, so a single 7 is recorded for both.
  occlusion.copy(clone);
  expect([takeOcclusionTypes(), occlusion.radius]).toEqual([[7], 20]);

  const light = new LightMapBakerSettings();
  const takeLightChanges = recordChanges(light.sigChange);
  light.copy(new LightMapBakerSettings());
  light.hasUV1 = true;
  // Fresh settings differ from these in hasUV1 alone, yet a copy reports the general type 6, not
  // that field's 7.
  light.copy(new LightMapBakerSettings());
  expect(takeLightChanges()).toEqual([
    { lmbs: light, type: 7 },
    { lmbs: light, type: 6 },
  ]);
});

test("shadows emit on changes, and once for a copy", () => {
  const shadow = new DirectionalShadow();
  expect([shadow.casting, shadow.extent, new Shadow().casting]).toEqual([
    false,
    new Vector3(500, 500, 2000),
    false,
  ]);
  const takeChanges = recordChanges(shadow.sigChange);
  shadow.casting = false;
  // Another vector with equal numbers is no change, as extents are compared by value.
  shadow.extent = new Vector3(500, 500, 2000);
  expect(takeChanges()).toEqual([]);
  shadow.extent = new Vector3(1, 2, 3);
  shadow.casting = true;
  expect(takeChanges()).toEqual([shadow, shadow]);

  const clone = shadow.clone();
  expect([clone.casting, clone.extent]).toEqual([true, new Vector3(1, 2, 3)]);
  clone.casting = false;
  clone.extent = new Vector3();
  shadow.copy(clone);
  shadow.copy(clone);
  expect([takeChanges(), shadow.equals(clone)]).toEqual([[shadow], true]);
  clone.casting = true;
  // The values arrive although the announcement is held back.
  shadow.copy(clone, false);
  expect([takeChanges(), shadow.casting]).toEqual([[], true]);
});
