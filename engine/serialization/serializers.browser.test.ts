/*
 * Runs old widget nodes through `readNode`, and textures through `DataSerializerHelper`, in a real
 * browser. Images and fonts arrive after the call that asks for them, so the tests wait for a
 * signal or poll before they compare.
 */
import { expect, it } from "vitest";
import { createHDRZip } from "../core/files/zip";
import { AppContext } from "../core/settings/appContext";
import { HDRImage } from "../materials/environment/hdrImage";
import type { QeltTexture } from "../textures/qeltTexture";
import { ImageTexture } from "../textures/still/imageTexture";
import { readTestFile } from "../textures/testing/testFile";
import type { EmbedData } from "../ui/model/widgets/embedData";
import type { ImageData } from "../ui/model/widgets/imageData";
import type { TextData } from "../ui/model/widgets/textData";
import { DataSerializerHelper } from "./data/dataSerializerHelper";
import { readNode, widgetNode } from "./testing/testNodes";

// What needs a page: decoding, resizing and sanitizing.

it("gives an old image widget the image in its own binary", async () => {
  const binaries = [await (await readTestFile("quadrants.jpg")).arrayBuffer()];
  // Index 0 points at "photo" in the node's list, and the texture takes its name from there. The
  // bytes in `binaries` lie in the same order.
  const node = widgetNode("IMAGE", { imageDependencyIdx: 0 }, { binaryDependencies: ["photo"] });
  const { settings } = readNode<ImageData>(node, { binaries });
  const texture = await new Promise<QeltTexture>((resolve) =>
    settings.sigLegacyTextureLoaded.connect(resolve),
  );
  expect(settings.texture).toBe(texture);
  expect([texture.getType(), texture.getName(), texture.isReady()]).toEqual(["IMAGE", "photo", true]);
});

it("gives old titles one bold font, at once when it is there", async () => {
  // The instance isn't kept: constructing it is all that the test needs.
  new AppContext({ origin: "", assetsPath: "/zintara/assets" });
  const readTitle = () =>
    readNode<TextData>(widgetNode("TEXT", { text: "Title", textStyle: "Title" })).settings;
  const first = readTitle();
  // The first title may still lack its font when reading returns, hence the polling. The second
  // read must then have the very same font object with no wait.
  await expect.poll(() => first.font?.getFamilyName()).toContain("Inter");
  expect(readTitle().font).toBe(first.font);
});

it("keeps no script in the code of an embed", () => {
  // Covers both places where a script can sit, an attribute and an element. The harmless div and
  // its text stay.
  const code = '<div onclick="steal()">a</div><script>steal()</script>';
  expect(readNode<EmbedData>(widgetNode("EMBED", { code })).settings.code).toBe("<div>a</div>");
});

it("writes images at their chosen resolution only on request", async () => {
  const canvas = new OffscreenCanvas(64, 64);
  // Four bytes per pixel make 64 * 64 * 4 = 16384 bytes, within the 65536 that one call of
  // getRandomValues may fill.
  const noise = crypto.getRandomValues(new Uint8ClampedArray(64 * 64 * 4));
  canvas.getContext("2d")?.putImageData(new globalThis.ImageData(noise, 64), 0, 0);
  const file = await canvas.convertToBlob();
  const archive = await createHDRZip({
    file: await readTestFile("gradient.hdr"),
    name: "sky",
    extension: "hdr",
  });
  const helper = new DataSerializerHelper();
  // The last arguments, 8 and 2, are the chosen resolutions. Both saves use one helper, so only
  // its flag differs between them.
  const save = () =>
    Promise.all([
      helper.serializeTexture(new ImageTexture(file, "Noise", null, 8)).binaryDependencyPromiseBlob,
      helper.serializeHdrImage(new HDRImage(archive, "sky", null, 2)).binaryDependencyPromiseBlob,
    ]);

  const [sameImage, sameHdr] = await save();
  // Without the flag the helper hands back the same Blob objects, not equal copies.
  expect([sameImage === file, sameHdr === archive]).toEqual([true, true]);
  helper.resizeTextures = true;
  const [image, hdr] = (await save()) as Blob[];
  // The image shrinks from 64 pixels to its chosen 8.
  expect((await createImageBitmap(image)).width).toBe(8);
  expect((await new HDRImage(hdr).loadProcessed())?.width).toBe(2);
});
