/*
 * Checks that image settings report changes of the texture they hold and stop listening to one
 * that was replaced, and that the default image is loaded from the assets folder.
 */
import { expect, it, vi } from "vitest";
import { TestTexture } from "../../../textures/testing/testTexture";
import { defaultUiImage, loadDefaultUiImage } from "../defaultUiImage";
import { recordElementChanges } from "../testing/testElements";
import { ImageData } from "./imageData";

it("follows its image", () => {
  const widget = new ImageData();
  const { settings } = widget;
  const [first, second] = [new TestTexture(), new TestTexture()];
  const takeChanges = recordElementChanges(widget);
  settings.texture = first;
  settings.texture = first;
  first.textureChanged();
  // One entry for three steps: neither the same texture again nor `textureChanged` is reported.
  expect(takeChanges()).toEqual(["SETTINGS"]);
  first.resolution = 512;
  settings.legacy = true;
  expect(takeChanges()).toEqual(["SETTINGS", "SETTINGS"]);

  const copy = widget.getSettings();
  expect([copy.texture, copy.legacy, copy.equals(settings)]).toEqual([first, true, true]);
  copy.texture = second;
  widget.setSettings(copy);
  widget.setSettings(copy);
  // The new texture reports itself while it is copied, then the copy as a whole follows. The
  // second, equal copy adds nothing.
  expect(takeChanges()).toEqual(["SETTINGS", ["SETTINGS", ""]]);
  first.resolution = 256;
  second.resolution = 256;
  // Only `second` is still followed, so one of the two new resolutions is reported.
  expect([takeChanges(), settings.texture]).toEqual([["SETTINGS"], second]);
});

it("has an image to fall back on", async () => {
  const fetched = vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response("<svg/>"));
  const image = await loadDefaultUiImage("/assets");
  expect([defaultUiImage, image.getName()]).toEqual([image, "Orbiden_default_image"]);
  expect(fetched.mock.calls.map(([url]) => url)).toEqual(["/assets/images/svg/defaultUiImage.svg"]);
  fetched.mockRestore();
});
