/*
 * Plays GIFs, vector animations and videos in a real browser and compares the pixels they show.
 * Most GIFs are written on the spot by `createGif`, four by two pixels in plain colours, so that
 * the expected frame can be read off two edge pixels; the other kinds come from test files. A
 * texture has to be loaded before a frame is chosen, and its revision then tells whether a change
 * of time led to a new image. Some cases patch bytes or sizes to reach limits that ordinary files
 * don't. The animator is tested on top of the textures, with volume, the number of playing videos
 * and the passing of time.
 */
import { GifWriter } from "omggif";
import { expect, it, onTestFinished, vi } from "vitest";
import type { FilterRequest } from "../image/filters";
import { getImageDataFromBlob, getImageDataFromCanvasElement, type PixelBuffer } from "../image/pixelBuffers";
import { TextureChangeType } from "../qeltTexture";
import { TextureFilterSettings } from "../settings/textureFilterSettings";
import { readTestFile } from "../testing/testFile";
import type { AnimatedTexture } from "./animatedTexture";
import { GIFTexture } from "./gifTexture";
import { Lottie } from "./lottie";
import { LottieTexture } from "./lottieTexture";
import { MP4Texture } from "./mp4Texture";
import { TextureAnimator } from "./textureAnimator";

const settings = new TextureFilterSettings();
settings.invert = true;
/**
 * The two requests differ only in `isNormal`, which selects the surface in `getTextureData`. Red
 * becomes cyan as a colour, but yellow as a normal, where only green is flipped.
 */
const INVERTED = { settings, isNormal: false };
const INVERTED_NORMAL = { settings, isNormal: true };

/**
 * Pixels lie row by row with four bytes each: in an image 4 wide, the pixel at (1, 1) starts at
 * byte 20.
 */
const pixelAt = ({ data, width }: PixelBuffer, x: number, y: number) => [
  ...data.subarray(4 * (y * width + x), 4 * (y * width + x) + 4),
];

const RED = [255, 0, 0, 255];
const GREEN = [0, 255, 0, 255];
const BLUE = [0, 0, 255, 255];
/**
 * A cleared canvas is transparent black, which differs from the opaque black of the palette.
 */
const NOTHING = [0, 0, 0, 0];

/** Near the top left of what the GPU gets. */
const shownPixel = (texture: AnimatedTexture, filter: FilterRequest) =>
  pixelAt(getImageDataFromCanvasElement(texture.getTextureData(filter)), 1, 1);

interface TestFrame {
  /** Its left edge; frames are as high as the image and reach to its right edge. */
  readonly x: number;
  /** An index into black, red, green and blue. */
  readonly color: number;
  /** In hundredths of a second. */
  readonly delay: number;
  /**
   * What happens to the image before the next frame, as numbered by the GIF format: 1 keeps it, 2
   * clears the frame's area, 3 brings back what was there before the frame.
   */
  readonly disposal?: number;
}

function createGif(...frames: TestFrame[]): Blob {
  // Has to hold the whole file; the unused rest is cut off at the end.
  const bytes = new Uint8Array(1000);
  const writer = new GifWriter(bytes, 4, 2, { palette: [0, 0xff0000, 0x00ff00, 0x0000ff], loop: 0 });
  for (const { x, color, ...options } of frames) {
    // The width shrinks as `x` grows, so the list needs exactly 2 * (4 - x) indices: 8 for `x` 0
    // and 2 for `x` 3. `x` has to stay below 4.
    writer.addFrame(x, 0, 4 - x, 2, Array(2 * (4 - x)).fill(color), options);
  }
  // `end` finishes the file and returns its length, so it has to come after the last frame.
  return new Blob([bytes.slice(0, writer.end())], { type: "image/gif" });
}

async function loadGif(...frames: TestFrame[]): Promise<GIFTexture> {
  const texture = new GIFTexture(createGif(...frames), "a.gif");
  await texture.load();
  return texture;
}

/** The colours of the left and of the right edge. */
const edgesOf = (texture: AnimatedTexture) => {
  const pixels = texture.getImageData();
  return [pixelAt(pixels, 0, 0), pixelAt(pixels, pixels.width - 1, 0)];
};

it("refuses a huge GIF, and plays through frames without pixels", async () => {
  const file = createGif({ x: 0, color: 1, delay: 10 }, { x: 2, color: 2, delay: 10 });
  const bytes = new Uint8Array(await file.arrayBuffer());
  // Bytes 6 to 9 of a GIF hold the width and height of the image, so this claims 65535 by 65535
  // pixels. `slice` copies first, as the intact bytes are needed below.
  const huge = bytes.slice().fill(0xff, 6, 10);
  await expect(new GIFTexture(new Blob([huge]), "a.gif").load()).rejects.toThrow("too large");

  // 0x2c begins the description of a frame; its left and top edge take two bytes each, so the
  // width starts 5 bytes on. The last such byte belongs to the second frame, whose width drops
  // from 2 to 0.
  const secondFrameWidth = bytes.lastIndexOf(0x2c) + 5;
  const texture = new GIFTexture(new Blob([bytes.with(secondFrameWidth, 0)]));
  await texture.load();
  texture.changeFrame(150);
  // At 150 ms the second frame is due, but it adds no pixel, so the red of the first stays up to
  // the right edge.
  expect(edgesOf(texture)).toEqual([RED, RED]);
});

it("refuses a small GIF with a huge frame", { timeout: 10_000 }, async () => {
  const bytes = new Uint8Array(await createGif({ x: 0, color: 1, delay: 10 }).arrayBuffer());
  const size = bytes.lastIndexOf(0x2c) + 5;
  // Four bytes cover the width and height of the frame, while the image itself still claims 4 by
  // 2. A check of the image size alone would let this pass.
  const texture = new GIFTexture(new Blob([bytes.fill(0xff, size, size + 4)]), "a.gif");
  await expect(texture.load()).rejects.toThrow('The animated image "a" has more than');
});

it("shows a frame behind many large ones without holding up the page", async () => {
  const frames = Array.from({ length: 20 }, () => ({ x: 0, color: 1, delay: 10 }));
  const bytes = new Uint8Array(await createGif(...frames).arrayBuffer());
  new DataView(bytes.buffer).setUint32(6, 0x0800_0800, true); // 2048 by 2048 pixels
  const texture = new GIFTexture(new Blob([bytes]));
  await texture.load();
  const revision = texture.getRevision();
  // Twenty frames of 100 ms last 2000 ms, so this asks for the last one, which builds on all the
  // others.
  texture.changeFrame(texture.getDuration() - 1);
  // Nothing may have changed yet: the frames are put together after `changeFrame` has returned.
  expect(texture.getRevision()).toBe(revision);
  // One step, not nineteen: the frames in between are worked through without being shown.
  await expect.poll(() => texture.getRevision()).toBe(revision + 1);
});

it("shows the frame of a time, put together of all before it", async () => {
  const texture = await loadGif(
    { x: 0, color: 1, delay: 10 },
    { x: 2, color: 2, delay: 20 },
    { x: 3, color: 3, delay: 30 },
  );
  expect([texture.getDuration(), texture.getRevision(), texture.hasWhiteAlpha()]).toEqual([600, 2, true]);
  const frames = [RED, GREEN, BLUE];
  // Time, expected frame and revision. Delays of 10, 20 and 30 hundredths start the frames at 0,
  // 100 and 300 ms, and 600 begins again. The revision rises only when the frame changes, so 299
  // keeps the 3 of 100. The last two rows jump ahead and then back, where the blue of the third
  // frame must vanish again.
  for (const [time, frame, revision] of [
    [99, 0, 2],
    [100, 1, 3],
    [299, 1, 3],
    [300, 2, 4],
    [599, 2, 4],
    [600, 0, 5],
    [650, 0, 5],
    [300, 2, 6],
    [100, 1, 7],
  ]) {
    texture.changeFrame(time);
    // The left edge stays red throughout, because the later frames start at columns 2 and 3 and
    // leave it alone.
    expect([...edgesOf(texture), texture.getRevision()], `at ${time}`).toEqual([
      RED,
      frames[frame],
      revision,
    ]);
  }
});

it("clears the image after frames that want it", async () => {
  const texture = await loadGif(
    { x: 0, color: 1, delay: 10, disposal: 2 },
    { x: 2, color: 2, delay: 10, disposal: 1 },
    { x: 3, color: 3, delay: 10, disposal: 3 },
  );
  texture.changeFrame(100);
  // The first frame asks to be cleared, so its red is gone at the left when the second covers only
  // columns 2 and 3.
  expect(edgesOf(texture)).toEqual([NOTHING, GREEN]);
  texture.changeFrame(200);
  expect(edgesOf(texture)).toEqual([NOTHING, BLUE]);
  // 400 ms is 100 ms into the second round. The clearing has to happen there as well, or the red
  // would be back.
  texture.changeFrame(400);
  expect(edgesOf(texture)).toEqual([NOTHING, GREEN]);
});

// Two frames without delay give no time to advance by, and a single frame has no successor. In
// both cases the revision must stay at 2, so that no image is drawn anew for nothing.
it("stands still without delays or other frames", async () => {
  for (const frames of [
    [
      { x: 0, color: 1, delay: 0 },
      { x: 0, color: 2, delay: 0 },
    ],
    [{ x: 0, color: 1, delay: 10 }],
  ]) {
    const texture = await loadGif(...frames);
    texture.changeFrame(50);
    expect([edgesOf(texture)[0], texture.getRevision()]).toEqual([RED, 2]);
  }
});

it("turns the frames of a GIF into normal maps", async () => {
  const texture = new GIFTexture(createGif({ x: 0, color: 1, delay: 10 }), "bricks", null, null, true);
  await texture.load();
  // An even colour has no slopes, so each normal points straight out, which is stored as (128,
  // 128, 255).
  expect([texture.getName(), edgesOf(texture)[0]]).toEqual(["bricks_normal", [128, 128, 255, 255]]);
  // The name already ends in the suffix here, and a second one must not be added.
  expect(new GIFTexture(texture.getBlob(), texture.getName(), null, null, true).getName()).toBe(
    "bricks_normal",
  );
});

it("exports the inverted image of a GIF, and its file otherwise", async () => {
  const texture = await loadGif({ x: 0, color: 1, delay: 10 });
  // The last argument asks for an export, which takes the current frame through the filter.
  // Without it, the same filter yields the untouched file.
  const exported = await texture.getProcessedBlob(INVERTED, null, true);
  expect([exported.type, pixelAt(await getImageDataFromBlob(exported), 0, 0)]).toEqual([
    "image/png",
    [0, 255, 255, 255],
  ]);
  expect(await texture.getProcessedBlob(INVERTED)).toBe(texture.getBlob());
  expect(texture.getTextureData()).toBe(texture.getElement());
  expect(shownPixel(texture, INVERTED_NORMAL)).toEqual([255, 255, 0, 255]);
});

it("fails for files that are no animation", async () => {
  const text = new Blob(["no animation"]);
  await expect(new GIFTexture(text).load()).rejects.toThrow("Invalid GIF 87a/89a header.");
  await expect(new LottieTexture(text).load()).rejects.toThrow(SyntaxError);
  // All of these parse as JSON, so they get past the syntax error above and have to fail on their
  // content.
  for (const json of [
    "null",
    '{"w": 1}',
    '{"w": 9, "h": 9, "v": "5.7.0", "ip": 0, "op": 9, "layers": [{"ty": 4}]}',
  ]) {
    // The second argument of `expect` names the text that was wrongly accepted.
    await expect(new LottieTexture(new Blob([json])).load(), json).rejects.toThrow();
  }
});

it("draws a vector animation at a time and at its resolution", async () => {
  const texture = new LottieTexture(await readTestFile("moving.json"), "moving");
  await texture.load();
  const sizeOf = ({ width, height }: PixelBuffer) => [width, height];
  expect([texture.getDuration(), sizeOf(texture.getImageData()), texture.hasWhiteAlpha()]).toEqual([
    2000,
    [200, 100],
    false,
  ]);
  expect(edgesOf(texture)).toEqual([RED, NOTHING]);
  const revision = texture.getRevision();
  texture.changeFrame(3500);
  // 3500 ms is 1500 ms into the second round of 2000, and frame 45 there means 30 frames per
  // second.
  expect([texture.getLottieData()?.currentRawFrame, texture.getRevision()]).toEqual([45, revision + 1]);
  const pixels = texture.getImageData();
  // The left edge of the moving shape lies between these two columns at that time, so a wrong
  // frame would fail.
  expect([pixelAt(pixels, 72, 50), pixelAt(pixels, 78, 50)]).toEqual([NOTHING, RED]);

  // Three changes in a row without waiting: the last has to win, whichever drawing finishes first.
  texture.resolution = 100;
  texture.resolution = 500;
  texture.resolution = 50;
  await texture.load();
  // The width follows the resolution and the height keeps the ratio, so 200 by 100 becomes 50 by
  // 25. The frame chosen before must survive the change.
  expect([sizeOf(texture.getImageData()), texture.getLottieData()?.currentRawFrame]).toEqual([[50, 25], 45]);
  const exported = await texture.getProcessedBlob(INVERTED, null, true);
  expect([exported.type, pixelAt(await getImageDataFromBlob(exported), 40, 12)]).toEqual([
    "image/png",
    [0, 255, 255, 255],
  ]);
});

it("runs and loads nothing that is in a vector animation", async () => {
  const json = JSON.parse(await (await readTestFile("moving.json")).text());
  const expression = "window.ran = true";
  // In this format, `x` beside a property's value holds a script that computes it.
  json.layers[0].ks.o = { a: 0, k: 100, x: expression };
  json.layers[0].ks.p.x = expression;
  // The text after the address would close a style rule and hide the page if it were pasted into a
  // style sheet as it is.
  const outside = "https://outside.example/sheet.css');} body { display: none";
  json.fonts = {
    list: ["p", "g", "t"].map((fOrigin) => ({
      fOrigin,
      fPath: outside,
      fFamily: "Outside",
      fName: "Outside",
    })),
  };
  const container = document.createElement("div");
  document.body.append(container);
  onTestFinished(() => container.remove());
  const texture = new LottieTexture(new Blob([JSON.stringify(json)]));
  await texture.load();
  texture.changeFrame(500);
  // The texture draws on a canvas; this second run builds SVG elements in the page, so that both
  // ways of drawing are covered.
  await Lottie.Instance.loadAnimation({ renderer: "svg", container, animationData: json });
  expect((window as { ran?: unknown }).ran).toBeUndefined();
  expect(document.documentElement.outerHTML).not.toContain("outside.example");
  // The shape must still be drawn, as an animation that does nothing at all would pass the two
  // checks above.
  expect(container.querySelector("svg path")).not.toBeNull();
});

it("plays a video with its sound", async () => {
  const texture = new MP4Texture(await readTestFile("sound.mp4", "video/mp4"), "film.mp4");
  await texture.load();
  // Video compression doesn't keep exact colours, hence limits instead of equality.
  const isRed = ([red, green, blue]: number[]) => red > 200 && green < 50 && blue < 50;
  expect(texture.getImageData()).toMatchObject({ width: 64, height: 32 });
  expect([texture.hasWhiteAlpha(), ...edgesOf(texture).map(isRed)]).toEqual([true, true, false]);
  // A precision of -2 allows a difference of up to 50 ms.
  expect(texture.getDuration()).toBeCloseTo(1000, -2);
  const inverted = [INVERTED, INVERTED_NORMAL].map((filter) =>
    shownPixel(texture, filter).map((value) => Math.round(value / 51)),
  );
  expect(inverted).toEqual([
    [0, 5, 5, 5],
    [5, 5, 0, 5],
  ]);

  const changes: number[] = [];
  texture.sigChange.connect(({ type }) => changes.push(type));
  expect([texture.getVolume(), changes.filter((type) => type === TextureChangeType.OTHER)]).toEqual([
    0.5,
    [TextureChangeType.OTHER],
  ]);
  texture.changeFrame(16);
  // The video delivers its pictures some time after the call, so the pixels have to be polled.
  await expect.poll(() => edgesOf(texture).map(isRed)).toEqual([true, true]);
  texture.changeFrame(0);
  await expect.poll(() => edgesOf(texture).map(isRed)).toEqual([true, false]);
  expect(texture.clone().getVolume()).toBe(0.5);

  const animator = new TextureAnimator();
  animator.changePlayingTextureVolume(texture, 0.1);
  // The texture isn't playing in the animator yet, so 0.1 has no effect; after
  // `playTextureAnimation`, 0.2 has. Muting leaves the stored volume alone.
  expect(texture.getVolume()).toBe(0.5);
  animator.playTextureAnimation(texture);
  animator.changePlayingTextureVolume(texture, 0.2);
  texture.mute(true);
  expect(texture.getVolume()).toBe(0.2);
});

it("plays only as many videos as a page can bear, and others once these are gone", async () => {
  const file = await readTestFile("sound.mp4", "video/mp4");
  const textures = Array.from({ length: 42 }, () => new MP4Texture(file));
  await Promise.all(textures.map((texture) => texture.load()));
  const play = vi.spyOn(HTMLMediaElement.prototype, "play");
  onTestFinished(() => play.mockRestore());
  const animator = new TextureAnimator();
  animator.canPlay();
  const film = textures[41];
  const countPlayers = (shown: readonly MP4Texture[]) => {
    // Forgets earlier calls, so that a second count holds only the videos started since.
    play.mockClear();
    animator.updateUsedTextures(shown, [film]);
    animator.playTextureAnimation(film, undefined, true);
    for (let i = 0; i < 3; i++) animator.applyAnimations(500);
    // `contexts` lists the element of each call; the set counts a video once even if it was
    // started repeatedly.
    return new Set(play.mock.contexts).size;
  };
  expect(countPlayers(textures)).toBe(40);
  // The first two textures are gone, which frees two places for the two videos that had to wait.
  expect(countPlayers(textures.slice(2))).toBe(2);
  animator.clearAll();
});

it("leaves videos without sound muted", async () => {
  const texture = new MP4Texture(await readTestFile("silent.mp4", "video/mp4"));
  await texture.load();
  expect([texture.hasSound(), texture.getVolume()]).toEqual([false, -1]);
});

it("says why a video can't be loaded", async () => {
  const logged = vi.spyOn(console, "error").mockReturnValue();
  const texture = new MP4Texture(new Blob(["no video"]), "film");
  // The dot after the colon demands at least one character of explanation.
  await expect(texture.load()).rejects.toThrow(/^Failed to load MP4 texture "film": ./);
  expect(logged).toHaveBeenCalledWith("Error loading MP4 texture:", expect.any(Error));
});

it("refuses a video whose frames are larger than any real one's", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  // Pretends a size through the getters, so no file with such frames is needed.
  for (const side of ["videoWidth", "videoHeight"] as const)
    vi.spyOn(HTMLVideoElement.prototype, side, "get").mockReturnValue(6000);
  const texture = new MP4Texture(await readTestFile("sound.mp4", "video/mp4"), "film");
  await expect(texture.load()).rejects.toThrow('The frames of the video "film" are too large');
  const play = vi.spyOn(HTMLVideoElement.prototype, "play");
  // A refused video must not start when a frame is asked for later.
  texture.changeFrame(16);
  expect(play).not.toHaveBeenCalled();
});

it("plays in a scene", async () => {
  const texture = await loadGif(
    { x: 0, color: 1, delay: 10 },
    { x: 0, color: 2, delay: 20 },
    { x: 0, color: 3, delay: 30 },
  );
  const animator = new TextureAnimator();
  animator.canPlay();
  const revisions = Array.from({ length: 13 }, () => {
    animator.updateUsedTextures([texture]);
    animator.applyAnimations(50);
    return texture.getRevision();
  });
  // The first round counts as time 0, so round n shows 50 * (n - 1) ms. Rounds 3, 7 and 13 reach
  // 100, 300 and 600 ms, where the second frame, the third and the first again appear.
  expect(revisions).toEqual([2, 2, 3, 3, 3, 3, 4, 4, 4, 4, 4, 4, 5]);
});
