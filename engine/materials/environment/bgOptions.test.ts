/*
 * Checks background and environment options through the changes they emit, reduced to their flags.
 * Each test makes some assignments and then takes the changes recorded since the last look, so the
 * order of statements and the length of each expected list matter. Assignments that should stay
 * silent are mixed in with the others and show up only as missing entries.
 */
import { describe, expect, test } from "vitest";
import { Color } from "../../core/math";
import { recordChanges } from "../../core/testing/recordChanges";
import { TestTexture } from "../../textures/testing/testTexture";
import { BackgroundType, BGOptions } from "./bgOptions";
import { HDRBGOptions } from "./hdrBgOptions";
import { HDRImage } from "./hdrImage";

/**
 * Compared with toEqual, which ignores undefined properties, so a forwarded thumbnailOnly of
 * undefined still matches.
 */
const ALL = { appearance: true, settings: true };
const SETTINGS_ONLY = { appearance: false, settings: true };
const APPEARANCE_ONLY = { appearance: true, settings: false };

function createBackground() {
  const background = new BGOptions();
  // Leaves out the reference to the sender, so that plain flags can be compared.
  return { background, takeChanges: recordChanges(background.sigChange, ({ o, ...flags }) => flags) };
}

function createEnvironment() {
  const environment = new HDRBGOptions();
  return { environment, takeChanges: recordChanges(environment.sigChange, ({ s, ...flags }) => flags) };
}

/**
 * Promise callbacks that are already due run before the timer does.
 */
const nextTask = () => new Promise((resolve) => setTimeout(resolve));
/**
 * Plain text can't be unpacked, so loading rejects. The image handles that rejection itself, which
 * keeps it from failing the test run.
 */
const createBrokenImage = () => new HDRImage(new Blob(["no archive"]));

describe("background", () => {
  test("keeps colour and text in step", () => {
    const { background, takeChanges } = createBackground();
    expect([background.type, background.getColorAsHexString()]).toEqual([BackgroundType.COLOR, "#efefef"]);
    expect(background.backgroundColor).toEqual(new Color(239 / 255, 239 / 255, 239 / 255));

    // These three assign what is already set and must emit nothing.
    background.type = BackgroundType.COLOR;
    background.backgroundColor = new Color(239 / 255, 239 / 255, 239 / 255);
    background.setColorFromString("#efefef");
    expect(takeChanges()).toEqual([]);
    background.type = BackgroundType.IMAGE;
    background.renderingEnabled = false;
    // 128 is 80 in hexadecimal, hence the text #ff8000 below.
    background.setColorFromString("rgb(255, 128, 0)");
    expect([takeChanges(), background.backgroundColorInput]).toEqual([[ALL, ALL, ALL], "#ff8000"]);
    // Typed input emits even if the text is the same. The incomplete #ff emits too, but the last
    // valid colour stays.
    background.backgroundColorInput = "#ff8000";
    background.backgroundColorInput = "#ff";
    expect([takeChanges(), background.getColorAsHexString()]).toEqual([[ALL, ALL], "#ff8000"]);

    background.reset();
    background.reset();
    expect(takeChanges()).toEqual([ALL, ALL]);
    expect(background.equals(new BGOptions())).toBe(true);
  });

  test("copies only what differs", () => {
    const { background, takeChanges } = createBackground();
    const other = new BGOptions();
    background.copy(other);
    expect(takeChanges()).toEqual([]);
    // A percentage: 250 / 100 gives the intensity of 2.5 expected below.
    other.hdrOptions.intensityInput = "250";
    background.copy(other);
    // One copy gives three changes: the background interprets the intensity and the rotation, each
    // of which emits, and then forwards the copy itself.
    expect([takeChanges(), background.hdrOptions.intensity]).toEqual([[ALL, ALL, ALL], 2.5]);
    other.backgroundColorInput = "#000000";
    background.copy(other);
    // Everything is equal by now, so only the first of these two copies emits.
    background.copy(other);
    expect([takeChanges(), background.getColorAsHexString()]).toEqual([[ALL], "#000000"]);
    expect(background.getExpressions().map((expression) => expression.input)).toEqual([
      "250",
      "0",
      "#000000",
    ]);
  });

  test("shows an image once it has loaded, and accepts nothing but textures", async () => {
    const { background, takeChanges } = createBackground();
    const { imageOptions } = background;
    const takeImageFlags = recordChanges(imageOptions.sigChange, ({ image }) => image);
    const texture = new TestTexture();
    imageOptions.image = texture;
    imageOptions.image = texture;
    expect(takeChanges()).toEqual([SETTINGS_ONLY]);
    // Loading ends in this pause and gives the first appearance change; textureChanged gives the
    // second.
    await nextTask();
    texture.textureChanged();
    expect([takeChanges(), takeImageFlags()]).toEqual([
      [APPEARANCE_ONLY, APPEARANCE_ONLY],
      [true, undefined, undefined],
    ]);
    imageOptions.fit = "fill";
    imageOptions.filters.invert = true;
    imageOptions.mapping.offsetXExp.input = "1";
    expect(takeChanges()).toEqual([ALL, ALL, ALL]);

    const clone = background.clone();
    expect([clone.imageOptions.image, clone.imageOptions.fit]).toEqual([texture, "fill"]);
    expect(clone.equals(background)).toBe(true);
    // Anything but a texture counts as no image. The former texture is no longer listened to, so
    // its change adds nothing to the single entry expected.
    imageOptions.image = { name: "no texture" };
    texture.textureChanged();
    expect([takeChanges(), imageOptions.image]).toEqual([[ALL], null]);
  });
});

describe("environment", () => {
  test("holds intensity and rotation as users type them", () => {
    const { environment, takeChanges } = createEnvironment();
    expect([environment.intensity, environment.getTotalIntensity(), environment.rotation]).toEqual([
      0.1, 0.1, 0,
    ]);
    environment.intensity = 1.5;
    environment.intensity = 1.5;
    environment.rotation = Math.PI / 2;
    expect([environment.intensityInput, environment.rotationInput]).toEqual(["150", "90"]);
    expect(takeChanges()).toEqual([ALL, ALL]);

    const readIntensity = (input: string) => {
      environment.intensityInput = input;
      return environment.intensity;
    };
    // In order: -5 is raised to 0, 250 becomes 2.5, 15000 would be 150 but is limited to 100, and
    // [] is no number, so the last value stays.
    expect(["-5", "250", "15000", "[]"].map(readIntensity)).toEqual([0, 2.5, 100, 100]);
    // The limit belongs to the conversion of typed text; an assigned number is kept as it is.
    environment.intensity = 150;
    expect(environment.intensity).toBe(150);
  });

  test("emits the kind of each change", () => {
    const { environment, takeChanges } = createEnvironment();
    environment.name = "Studio";
    environment.name = "Studio";
    environment.thumbnailLink = "data:,";
    // Emits although the value is already false, unlike the ground size of 500 below, which is the
    // default and stays silent.
    environment.libraryItem = false;
    environment.groundSize = 500;
    environment.groundSize = 600;
    environment.shadow.casting = false;
    expect(takeChanges()).toEqual([
      SETTINGS_ONLY,
      { ...SETTINGS_ONLY, thumbnailOnly: true },
      SETTINGS_ONLY,
      ALL,
      ALL,
    ]);

    const clone = environment.clone();
    expect([clone.equals(environment), clone.databaseId === environment.databaseId]).toEqual([true, false]);
    // Equal apart from the id, which copying ignores, so nothing is emitted.
    environment.copy(clone);
    clone.blurBackground = true;
    environment.copy(clone);
    // A single change, since environment options don't interpret copied inputs without an owner.
    expect(takeChanges()).toEqual([{ ...ALL, copy: true }]);
    expect(environment.getImageHDRMeta()).toEqual({ imageUrl: "data:,", name: "Studio" });
  });

  test("turns about the vertical axis", () => {
    const environment = new HDRBGOptions();
    environment.baseRotation = Math.PI / 6;
    environment.rotationInput = "90";
    const matrix = environment.getRotationMatrix();
    // toArray lists columns, so the matrix is transposed to read rows. It is cloned first because
    // transpose works in place and the matrix is cached.
    const rows = matrix.clone().transpose().toArray();
    // 30 degrees of base rotation and 90 typed ones make 120, with a cosine of -0.5 and a sine of
    // about 0.866.
    const expected = [-0.5, -0.8660254, 0, 0.8660254, -0.5, 0, 0, 0, 1];
    rows.forEach((value, i) => {
      expect(value).toBeCloseTo(expected[i], 6);
    });
    expect(environment.getRotationMatrix()).toBe(matrix);
    environment.baseRotation = 0;
    expect(environment.getRotationMatrix()).not.toBe(matrix);
  });

  test("follows the one image it holds, which may be broken", async () => {
    const { environment, takeChanges } = createEnvironment();
    const first = createBrokenImage();
    const second = createBrokenImage();
    const takeFirstChanges = recordChanges(first.sigChange);
    environment.hdrImage = first;
    first.resolution = 512;
    environment.hdrImage = second;
    first.resolution = 256;
    // The first image emits three times: for 512, on being replaced, and for 256. The environment
    // hears only the 512, as it disconnects before the second of these.
    expect([takeChanges(), takeFirstChanges().length]).toEqual([[SETTINGS_ONLY, ALL, SETTINGS_ONLY], 3]);
    environment.hdrImage = null;
    await nextTask();
    // Removing the image shows at once, hence both flags. The failed loads add no change.
    expect(takeChanges()).toEqual([ALL]);
  });
});
