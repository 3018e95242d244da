/*
 * Checks the collections that a scene keeps: materials, variables, data sets, events, UI elements,
 * fonts, second UV sets, and the players of sounds and animated textures. Each test builds its own
 * TestScene, so no library state passes from one to the next, while global things such as the
 * console, fetch, the timers and the web-font key are faked within a test and reset when it ends.
 * Many checks fold a whole state into one array or string, so that a failure shows all of it at
 * once.
 */
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { QeltEvent } from "../../core/model/qeltEvent";
import { deployment } from "../../core/platform/deployment";
import { UndoRedo } from "../../core/undoRedo";
import { DataSet } from "../../expressions/dataSet";
import { Variable } from "../../expressions/variable";
import { InteractionCondition } from "../../interactions/model/interactionCondition";
import type { InteractionConditionType } from "../../interactions/model/interactionTypes";
import type { MaterialPBR } from "../../materials/materialPbr";
import { AnimatedTexture } from "../../textures/animated/animatedTexture";
import { Sound } from "../../textures/sound";
import { QeltFont } from "../../ui/model/qeltFont";
import { Customizer } from "../../ui/model/widgets/customizer";
import { ImageData } from "../../ui/model/widgets/imageData";
import { material, mesh, names, TestScene } from "../testing/testScene";
import { DEFAULT_MATERIAL_NAMES } from "./defaultMaterialNames";

describe("names", () => {
  it("numbers materials, following renames and removals", () => {
    const { materials } = new TestScene();
    // A name that already ends in a number counts on from it, so the second "Mat 2" becomes "Mat
    // 3" and not "Mat 2 1".
    const added = ["Velvet", "Velvet", "Velvet", "Mat 2", "Mat 2"].map(material);
    for (const entry of added) materials.add(entry);
    expect(names(added)).toEqual(["Velvet", "Velvet 1", "Velvet 2", "Mat 2", "Mat 3"]);
    // Both steps must give a name back: the rename frees "Velvet 1", which the library learns only
    // through the material's change signal, and the removal frees "Mat 2". "Silk" is now taken,
    // hence "Silk 1".
    added[1].setName("Silk");
    materials.remove(added[3]);
    expect(["Velvet", "Silk", "Mat 2"].map((name) => materials.getNextAvailableName(name))).toEqual([
      "Velvet 1",
      "Silk 1",
      "Mat 2",
    ]);
  });

  it("uses up the default names before it numbers them", () => {
    const { materials } = new TestScene();
    // There are 473 distinct default names, so the last material finds none free and gets a
    // numbered one. The comparison uses sets because the order is random and the list holds some
    // names twice.
    const given = Array.from({ length: 474 }, () => materials.createNewPBRMaterial().getName());
    expect(new Set(given.slice(0, 473))).toEqual(new Set(DEFAULT_MATERIAL_NAMES));
    expect(given[473]).toMatch(/ 1$/);
  });

  it("makes identifiers of the names of variables and data sets, and finds misspelt ones", () => {
    const { variableLibrary: variables, dataSetLibrary: dataSets } = new TestScene();
    // The repeated "speed 2" counts on to "speed_3", a leading digit gets an underscore in front,
    // and a double underscore shrinks to one.
    for (const name of ["speed 2", "speed 2", "2nd speed", "", "", "door__open"])
      variables.add(new Variable({ name, input: "0" }));
    for (const name of [undefined, undefined, "Sales Q1"]) dataSets.add(new DataSet([], 0, name));
    expect(names(variables.getAll())).toEqual([
      "speed_2",
      "speed_3",
      "_2nd_speed",
      "variable",
      "variable_1",
      "door_open",
    ]);
    expect(names(dataSets.getAll())).toEqual(["data", "data_1", "sales_q1"]);
    // The search forgives case and a missing letter, but a mere part of a name, such as "open" in
    // "door_open", is no match.
    expect(["SPED", "open", ""].map((text) => variables.search(text)?.getName())).toEqual([
      "speed_2",
      undefined,
      undefined,
    ]);
  });
});

it("refuses nodes of the wrong kind", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const { materials, textures } = new TestScene();
  // The casts get a mesh past the type checker, as a damaged project would at run time. Both
  // libraries must answer false and warn with the node's name instead of throwing.
  expect([
    materials.add(mesh("Mesh") as unknown as MaterialPBR),
    textures.add(mesh("Mesh") as never),
  ]).toEqual([false, false]);
  expect(warn.mock.calls).toEqual([
    ["MaterialLibrary: rejected non-material entry", "Mesh"],
    ["TextureLibrary: rejected non-texture entry", "Mesh"],
  ]);
  warn.mockRestore();
});

it("restores a removed event under its own name, listening again", () => {
  const [{ qeltEventLibrary: events }, history, listener] = [new TestScene(), new UndoRedo(), vi.fn()];
  const event = new QeltEvent("open");
  events.sigTriggeredEvent.connect(listener);
  events.add(event);
  events.remove(event, history);
  // Doesn't count, since the removal disconnected the event. Only the trigger after the undo
  // reaches the listener, which makes the total 1.
  event.trigger();
  // Takes the freed name, so the undo has to bring back a second "open" instead of numbering it.
  events.add(new QeltEvent("open"));
  history.undo();
  event.trigger();
  expect([names(events.getAll()), listener.mock.calls.length]).toEqual([["open", "open"], 1]);
});

it("edits the element trees with undo, and moves the interactions to a replacement", () => {
  const scene = new TestScene();
  const { uiLibrary, history } = scene;
  scene.followUpRecorder = history;
  const [panel, first, second, other] = [
    new Customizer(undefined, "Panel"),
    ...["A", "B", "C"].map((name) => new ImageData(undefined, name)),
  ];
  for (const child of [first, second]) panel.setChild(child);
  uiLibrary.add(panel);
  const action = scene.onClick("VISIBILITY_HIDE", { type: "UI", data: first });
  // Pairs the flattened tree with the name of the element that the click action targets, so each
  // step checks the structure and the interaction together.
  const describeTree = () => [
    names(uiLibrary.getAllRecursive()).join(" "),
    (action.object.data as ImageData | null)?.getName(),
  ];
  // A clone isn't a member, and an element can't move into its own child.
  expect([uiLibrary.contains(first.clone()), uiLibrary.move(panel, history, first)]).toEqual([false, false]);
  uiLibrary.move(first, history, null, panel);
  expect(describeTree()).toEqual(["Panel B A", "A"]);
  uiLibrary.replace(first, other, second, null, history);
  expect(describeTree()).toEqual(["Panel C B", "C"]);
  // One call takes back both the move and the replacement: the children return to "A B", not to
  // the "B A" that stood between the two edits.
  scene.undo();
  expect(describeTree()).toEqual(["Panel A B", "A"]);
  uiLibrary.replace(panel, new Customizer(undefined, "Bar"), null, null, history);
  expect(describeTree()).toEqual(["Bar", undefined]);
  scene.undo();
  expect(describeTree()).toEqual(["Panel A B", "A"]);
  // The new child carries A's database id, which is how the action finds its new target. The
  // childless "Bar" above offered no such match, so the action was left without one.
  const reread = new Customizer(undefined, "Bar");
  reread.setChild(new ImageData(undefined, "New A", first.databaseId));
  uiLibrary.replace(panel, reread, null, null, history);
  expect(describeTree()).toEqual(["Bar New A", "New A"]);
  scene.undo();
  expect(describeTree()).toEqual(["Panel A B", "A"]);
  uiLibrary.remove(panel);
  expect(describeTree()).toEqual(["", undefined]);
});

it("sorts fonts and falls back on a family's first weight", () => {
  const { fonts } = new TestScene();
  const listener = vi.fn();
  fonts.sigListChanged.connect(listener);
  fonts.addFont(
    [
      ["beta", "regular"],
      ["beta", "700"],
      ["Alpha", "italic"],
    ].map(([family, weight]) => new QeltFont("url", family, weight)),
  );
  // Has the family and weight of a font already there, so it takes that font's place without a
  // signal. The three fonts added in one call emitted once, which makes the total 1.
  const replacement = new QeltFont("other", "beta", "regular");
  fonts.addFont(replacement);
  // There is no "300", so the family's first variant answers. That is "700", because digits sort
  // before the letters of "REGULAR".
  expect([
    fonts.getFontFamilies(),
    fonts.getFont("beta", "300")?.getWeight(),
    listener.mock.calls.length,
  ]).toEqual([["Alpha", "beta"], "700", 1]);
  expect(fonts.getFont("beta", "REGULAR")).toBe(replacement);
});

it("keeps second UV sets by geometry instance and material", () => {
  const [one, two, a, b] = [material("One"), material("Two"), mesh("A"), mesh("B")];
  const { uv1Library: library } = new TestScene(a, b);
  const list = (owner: MaterialPBR) =>
    library.getAllUV1Data(owner).map((data) => data.originalPlugin.name + data.instanceIdExtension);
  // An instance id is the object's database id plus an extension, and the bare id means the
  // object's own geometry. Preparing only reserves the entries: the lookup stays null until setUV1
  // supplies the numbers.
  library.prepareNewUV1s(one, new Set([a.databaseId, `${a.databaseId}:M`]));
  expect(library.getUV1Data(a.databaseId)).toBeNull();
  library.setUV1(a.databaseId, new Float32Array(2));
  // No entry exists for ":3", so it is found only with the fallback, which leads to the UVs of the
  // object itself.
  expect([false, true].map((fallBack) => library.getUV1Data(`${a.databaseId}:3`, fallBack) !== null)).toEqual(
    [false, true],
  );
  // Moves the ":M" part from the first material to the second, as an instance is listed under one
  // material at a time. Replacing the object afterwards must keep both the extensions and the
  // stored UVs.
  library.prepareNewUV1s(two, new Set([`${a.databaseId}:M`]));
  library.replaceObjectId(a, b);
  expect([list(one), list(two), library.getUV1Data(b.databaseId) !== null]).toEqual([["B"], ["B:M"], true]);
});

describe("web fonts", () => {
  it("tries again after a failure, and not after a success", async () => {
    // Registered before anything is faked, so that a failing assertion can't leak the fake fetch
    // or the key into later tests.
    onTestFinished(() => {
      vi.restoreAllMocks();
      deployment.webFontService.key = "";
    });
    deployment.webFontService.key = "key";
    vi.spyOn(console, "error").mockReturnValue();
    const files = { regular: "https://fonts.example/a.woff", "600": "https://fonts.example/b.woff" };
    const fetched = vi
      .spyOn(globalThis, "fetch")
      .mockResolvedValueOnce(new Response("", { status: 503 }))
      .mockResolvedValue(
        Response.json({ items: [{ family: "Inter", variants: ["regular", "600"], files }] }),
      );
    const { fonts } = new TestScene();
    // The library marks the list as loaded only after it has arrived, so this failure leaves the
    // way open for a second request. The third call returns early, hence two fetches in all.
    await expect(fonts.initGoogleFonts()).rejects.toThrow("HTTP 503");
    await fonts.initGoogleFonts();
    await fonts.initGoogleFonts();
    expect([fonts.getFontVariants("Inter"), fetched.mock.calls.length]).toEqual([["600", "regular"], 2]);
  });
});

describe("players", () => {
  // Returns the states whose condition holds. Each one is also asked in its negated form, which
  // must give the opposite answer, and joining the result shows at once if two states hold
  // together.
  const getMet = (
    prefix: string,
    data: Sound | AnimatedTexture,
    meets: (condition: InteractionCondition) => boolean,
  ) =>
    ["STOPPED", "PLAYING", "PAUSED", "FINISHED"].filter((state) => {
      const ask = (metConditionType: boolean) =>
        meets(
          new InteractionCondition(
            `${prefix}_${state}` as InteractionConditionType,
            { data },
            { metConditionType },
          ),
        );
      expect(ask(false)).toBe(!ask(true));
      return ask(true);
    });

  // Replaces audio output with a counter of sources, so the tests can see whether a sound was
  // generated anew, resumed or silenced.
  class SilentSound extends Sound {
    sources = 0;
    override generateAudio = async () => void this.sources++;
    override hasAudioSources = () => this.sources > 0;
    override resume = () => {};
    override stop = () => {
      this.sources = 0;
    };
  }

  it("follows a sound through its states, and silences one that leaves the scene", async () => {
    const [scene, sound] = [new TestScene(), new SilentSound("Bell", new Blob())];
    const { soundLibrary: sounds } = scene;
    const state = () => getMet("SOUND", sound, (condition) => sounds.meetsSoundCondition(condition)).join();
    sounds.add(sound);
    await sounds.playSound(sound);
    sounds.pausePlayingSound(sound);
    expect(state()).toBe("PAUSED");
    // Must resume the paused sound: a count of 2 would mean that its audio had been generated
    // again.
    await sounds.playSound(sound);
    expect([state(), sound.sources]).toEqual(["PLAYING", 1]);
    // Imitates a sound that has run out. One that was playing and has no sources left counts as
    // finished.
    sound.sources = 0;
    expect(state()).toBe("FINISHED");
    // Not awaited, so the scene is cleared while the sound is still starting. The late start must
    // not leave a source behind in a scene that no longer has the sound.
    const starting = sounds.playSound(sound);
    scene.clearLibraryData();
    await starting;
    expect([state(), sound.sources]).toEqual(["STOPPED", 0]);
  });

  // Records the time it is asked to show instead of drawing a frame. Its duration of 100 is the
  // end that the tests below count towards.
  class Flipbook extends AnimatedTexture {
    readonly type = "GIF";
    shown = 0;
    getDuration = () => 100;
    getOriginalSize = () => ({ width: 1, height: 1 });
    changeFrame = (time: number) => {
      this.shown = time;
    };
  }

  it("plays the textures of the next scene too", () => {
    const [scene, next] = [new TestScene(), new Flipbook(new Blob(), null, "Next")];
    const { textureAnimator } = scene.textures;
    // Called once, before the scene is cleared, and not again: its effect has to last for the
    // textures that come afterwards.
    textureAnimator.canPlay();
    scene.clearLibraryData();
    for (let frame = 0; frame < 3; frame++) {
      textureAnimator.updateUsedTextures([next]);
      textureAnimator.applyAnimations(16);
    }
    // Only two of the three steps of 16 advance the texture, which gives 32 and not 48.
    expect(next.shown).toBe(32);
  });

  it("runs previews on a timer only while one plays", () => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    const [{ textures }, texture] = [new TestScene(), new Flipbook(new Blob(), null, "Flipbook")];
    textures.previewTextureAnimator.canPlay();
    textures.previewTextureAnimator.playTextureAnimation(texture);
    vi.advanceTimersByTime(50);
    expect(texture.shown).toBeGreaterThan(0);
    textures.previewTextureAnimator.pauseTextureAnimations([texture]);
    // Gives a tick that is still pending the time to run, after which no timer may be left.
    vi.advanceTimersByTime(50);
    expect(vi.getTimerCount()).toBe(0);
  });

  it("follows a texture through its states, and restores a paused one at its own time", async () => {
    const [scene, texture] = [new TestScene(), new Flipbook(new Blob(), null, "Flipbook")];
    const { textureAnimator: animator } = scene.textures;
    const state = () =>
      getMet("TEXTURE_ANIMATION", texture, (condition) =>
        scene.textures.meetsTextureAnimationCondition(condition),
      ).join();
    scene.textures.add(texture);
    animator.canPlay();
    // Being in the second list too, the texture waits to be started. With the first list alone, as
    // in the test of the next scene, it plays by itself.
    animator.updateUsedTextures([texture], [texture]);
    expect(state()).toBe("STOPPED");
    scene.interactions.sigTextureAnimationActionRequest.emit({ a: texture, action: "PLAY", repeat: false });
    expect(state()).toBe("PLAYING");
    // The saved state names the texture and its time, so the animation that is playing must end up
    // paused at 40.
    scene.setProjectExtraStateDataFromConfiguration({ pausedTextures: [{ name: "Flipbook", time: 40 }] });
    await texture.load();
    expect([state(), texture.shown]).toEqual(["PAUSED", 40]);
    animator.playTextureAnimation(texture);
    // Continues from the restored time: 40 + 60 reaches the duration of 100, and without
    // repetition that finishes the animation.
    animator.applyAnimations(60);
    expect(state()).toBe("FINISHED");
  });

  it("stops the textures that interactions have started when a configuration lacks them", () => {
    const [scene, texture] = [new TestScene(), new Flipbook(new Blob(), null, "Flipbook")];
    const { textureAnimator: animator } = scene.textures;
    scene.textures.add(texture);
    scene.onClick("TEXTURE_ANIMATION_PLAY", { type: "TEXTURE_ANIMATION", data: texture });
    animator.canPlay();
    animator.updateUsedTextures([texture], [texture]);
    const save = () => scene.getShareableProjectConfiguration(new Map());
    // Taken before the texture plays, so this configuration doesn't list it. The later save does,
    // with its time of 30, and loading that one must not restart it.
    const initial = save();
    animator.playTextureAnimation(texture);
    animator.applyAnimations(30);
    scene.loadSceneConfiguration(save());
    expect(animator.getTexturePlayingData(texture)?.time).toBe(30);
    scene.loadSceneConfiguration(initial);
    expect(animator.isTexturePlaying(texture)).toBe(false);
  });
});
