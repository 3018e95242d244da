/*
 * Checks the scene library through its public methods: object lists, ground plane, textures,
 * healing, node ids, clearing, highlights, pasting and exporting. The cases build a small scene
 * from meshes, groups and switchers, make an edit and compare names, ids or references. Two cases
 * fill a library with many kinds of data and check that clearing lets go of them; the second walks
 * the whole object graph with `findPaths`. Several steps just fill a cache or lower a flag, so
 * that a later expectation has something to prove.
 */
import { describe, expect, it, vi } from "vitest";
import { Matrix4, Vector3 } from "../core/math";
import { LibraryBase } from "../core/model/libraryBase";
import { QeltEvent } from "../core/model/qeltEvent";
import { DataSet } from "../expressions/dataSet";
import { Expression } from "../expressions/expression";
import { Variable } from "../expressions/variable";
import { Animation } from "../interactions/animation/animation";
import { InteractionCondition } from "../interactions/model/interactionCondition";
import { TransformationState } from "../interactions/transitions/transformationState";
import type { LiveRepair } from "../loading/saving/saveReports";
import { buildEveryKind } from "../loading/testing/everyKind";
import { Camera } from "../scene/cameras/camera";
import { BoneObject } from "../scene/meshes/boneObject";
import { BufferObject } from "../scene/meshes/bufferObject";
import { SkinJoint } from "../scene/meshes/skinJoint";
import { PluginSelection } from "../scene/selection/pluginSelection";
import { AlphaType } from "../textures/qeltTexture";
import { Sound } from "../textures/sound";
import { TestTexture } from "../textures/testing/testTexture";
import { Customizer } from "../ui/model/widgets/customizer";
import { ImageData } from "../ui/model/widgets/imageData";
import { GeometryUV1Data } from "./collections/geometryUV1Data";
import { group, material, mesh, names, plugin, select, switcher, TestScene } from "./testing/testScene";

/**
 * The highlight case expects these numbers back: colour and opacity as [1, 0, 0, 0.5], and the
 * weight 2 on the outline.
 */
const STROKE = { type: "STROKE", color: new Vector3(1, 0, 0), opacity: 0.5, weight: 2 } as const;

describe("object lists", () => {
  // A star marks an object listed in place of an ancestor, so `C*` has the value true in the map.
  const list = (objects: Map<{ name: string }, boolean>) =>
    [...objects].map(([{ name }, flag]) => name + (flag ? "*" : "")).join(" ");

  it("opens the groups above the active object, but not above a selected one", () => {
    const c = mesh("C");
    const scene = new TestScene(group("A", switcher("B", c, mesh("D")), mesh("E")), mesh("F"));
    scene.toggleGroundPlane();
    // From the selected C the way leads up through the switcher B to A, which draws for its
    // children, so A stays whole.
    expect(list(scene.getObjectsToRender(select(c)))).toBe("Shadow Plane A F");
    // Asking without the ground plane still gives the map that has it, as nothing has raised the
    // flag since.
    expect(scene.getObjectsToRender(null, false)).toBe(scene.objectsToRender);
    scene.atomicSetActive(c);
    // Activating C opens B and then A. D is missing, since the switcher lets just its active child
    // through. F comes before C and E because the roots were listed first.
    expect(list(scene.getObjectsToRender(select()))).toBe("Shadow Plane F C* E*");
  });

  it("offers only what is visible, unlocked and no camera for snapping", () => {
    const [hidden, locked, camera] = [mesh("Hidden"), mesh("Locked"), new Camera()];
    hidden.setVisible(false);
    camera.setName("Camera");
    const scene = new TestScene(mesh("A"), hidden, locked, camera);
    scene.toggleObjectsLock([locked]);
    // Asking with `includeLocked` brings in the locked mesh, and a camera counts as highlightable
    // too. The hidden mesh stays out.
    expect(list(scene.getHighlightableObjects(null, true))).toBe("A Locked Camera");
    expect(list(scene.getSnappableObjects())).toBe("A");
  });
});

describe("the ground plane", () => {
  it("takes settings as a whole, and uses textures only while enabled", () => {
    const scene = new TestScene();
    // Spreads the current settings and overrides four of them, so that the comparison below covers
    // the others too.
    const settings = {
      ...scene.getGroundPlaneSettings(),
      size: 50,
      opacity: 0.25,
      blackPoint: 0.2,
      baked: false,
    };
    const opacityTexture = new TestTexture();
    expect(scene.getGroundPlaneSettings().size).toBe(800);
    // A disabled plane still takes the settings and the texture; the texture merely doesn't count
    // as used.
    scene.setAndEnableGroundPlane({ settings, opacityTexture, enabled: false });
    expect([scene.getGroundPlaneSettings(), scene.getAllUsedTextures()]).toEqual([settings, []]);
    // The texture was kept while the plane was off, so enabling it is enough to make the texture
    // count.
    scene.toggleGroundPlane(true);
    expect(scene.getAllUsedTextures()).toEqual([opacityTexture]);
  });
});

describe("textures", () => {
  it("takes a removed texture out of materials, images and the background", () => {
    const [texture, paint, image] = [new TestTexture(), material("Paint"), new ImageData()];
    const scene = new TestScene(mesh("A", paint));
    const { imageOptions } = scene.rendererSettings.background;
    // Puts one texture into three kinds of holder: a material, an image of the user interface and
    // the background.
    paint.colorConfig.texture = image.settings.texture = imageOptions.image = texture;
    scene.uiLibrary.add(image);
    // Lowers the flag, so that the last expectation shows the removal raising it again.
    scene.markSaveHealCompleted();
    scene.textures.remove(texture);
    expect([paint.colorConfig.texture, image.settings.texture, imageOptions.image]).toEqual([
      null,
      null,
      null,
    ]);
    expect(scene.shouldRunSaveHeal()).toBe(true);
  });

  it("sweeps what nothing uses, but not what interactions switch to or what is marked to stay", () => {
    const [object, spare, pinned] = [
      mesh("A", material("Old")),
      material("Spare"),
      new TestTexture({ name: "Pinned" }),
    ];
    // Nothing refers to this texture. The mark alone keeps it, while the unnamed one added beside
    // it goes.
    pinned.noCleanup = true;
    const scene = new TestScene(object);
    scene.materials.add(spare);
    for (const texture of [pinned, new TestTexture()]) scene.textures.add(texture);
    // The spare material sits on no object. This interaction is its one user, and that is enough
    // to keep it.
    scene.onClick("MATERIAL_SWITCHER_SPECIFIED", plugin(object), {
      material: { type: "MATERIAL", data: spare },
    });
    // One object leaves through `remove` and one through `removeAll`, so that both ways are
    // covered.
    const [gone, ...others] = [mesh("Gone"), mesh("Also gone")];
    for (const other of [gone, ...others]) scene.add(other);
    scene.remove(gone);
    scene.removeAll(others);
    // Leaves Old without a user. No step here asks for a sweep, so the lists below come out right
    // just if the edits bring one about.
    scene.setActiveMaterial([object], null, material("New"));
    expect([names(scene.materials.getAll()), names(scene.textures.getAll())]).toEqual([
      ["Spare", "New"],
      ["Pinned"],
    ]);
  });

  // Vitest fills %i and %s in the title from each row.
  it.each([
    [AlphaType.WHITE, "Base"],
    [AlphaType.GRAY_SCALE, "Upload"],
  ])(
    "shows an upload with alpha type %i in the colour slot, and %s in the opacity slot",
    (alphaType, opacityName) => {
      const [paint, upload] = [material("Paint"), new TestTexture({ name: "Upload" })];
      paint.opacityConfig.texture = new TestTexture({ name: "Base" });
      const scene = new TestScene(mesh("A", paint));
      // Has to be taken now, while the opacity slot holds Base and the emission slot is empty; the
      // next line makes both differ from it.
      scene.generateBaseStateMap();
      paint.emissionConfig.texture = paint.opacityConfig.texture = new TestTexture({ name: "Earlier" });
      upload.setAlphaType(alphaType);
      // The colour slot takes the upload in both rows. Emission isn't asked for and returns to its
      // base, which is no texture. Opacity returns to Base for `WHITE` and takes the upload for
      // `GRAY_SCALE`.
      scene.interactions.sigImgUploadActionRequest.emit({
        m: paint,
        t: upload,
        color: true,
        opacity: true,
        emission: false,
      });
      const slots = [paint.colorConfig, paint.opacityConfig, paint.emissionConfig];
      expect(slots.map(({ texture }) => texture?.name)).toEqual(["Upload", opacityName, undefined]);
    },
  );
});

describe("bookkeeping", () => {
  it("heals dangling references: into the report of a save, or counted and logged during a load", () => {
    const scene = new TestScene();
    const [ghost, event] = [mesh("Ghost"), new QeltEvent("gone")];
    // The ghost isn't added to the scene, so the action's reference dangles from the start.
    const action = scene.onClick("VISIBILITY_HIDE", plugin(ghost));
    const liveRepairs: LiveRepair[] = [];
    // With a report to fill, the repair is listed there and not counted: the count at the end is
    // 1, for the second heal alone.
    scene.healAllDanglingReferences({ liveRepairs });
    expect(liveRepairs).toMatchObject([
      { removedRefId: ghost.databaseId, removedRefName: "Ghost", removedRefKind: "plugin" },
    ]);
    expect(action.object.data).toBeNull();

    // Keeps the expected error out of the output and records it; `mockRestore` gives the console
    // back to later tests.
    const log = vi.spyOn(console, "error").mockImplementation(() => {});
    scene.onClick("SEND_EVENT", { type: "EVENT", data: event });
    // Finds just the event, as the first heal has set the other action's data to null.
    scene.healAllDanglingReferences();
    expect(log).toHaveBeenCalledExactlyOnceWith(
      expect.stringContaining(`remove node "gone ${event.databaseId}" automatically`),
    );
    expect(scene.getDanglingInteractionRepairCount()).toBe(1);
    log.mockRestore();
  });

  it("knows that an object is active again once its removal is undone", () => {
    const chair = group("Chair");
    const scene = new TestScene(chair);
    // Asks for the set anew each time, since one held across an edit would be out of date.
    const isActive = () => scene.getActiveNodeIds().has(chair.databaseId);
    scene.remove(chair, scene.history);
    expect(isActive()).toBe(false);
    // Undo and redo have to drop the cached ids as the removal did, or the answer would stay as it
    // was.
    scene.undo();
    expect(isActive()).toBe(true);
    scene.history.redo();
    expect(isActive()).toBe(false);
  });

  it("caches the active ids, and counts a data set with a table of its own", () => {
    const scene = new TestScene();
    const before = scene.getActiveNodeIds();
    // Being the same set, not just an equal one, shows that the ids weren't collected again.
    expect(scene.getActiveNodeIds()).toBe(before);
    const dataSets = [undefined, "", "https://example.com/table.csv"].map(
      (link) => new DataSet([], 0, "Data", link),
    );
    // These additions have to drop the set cached above, or none of the new ids would be found in
    // it.
    for (const dataSet of dataSets) scene.dataSetLibrary.add(dataSet);
    expect(dataSets.map(({ databaseId }) => scene.getActiveNodeIds().has(databaseId))).toEqual([
      true,
      false,
      true,
    ]);
    scene.markNodesPersisted([dataSets[0].databaseId, "gone"]);
    // Two ids are marked at this point. Reconciling drops `gone`, which is neither saved nor
    // active, keeps that of the data set, which is active though not saved, and takes in `saved`.
    scene.reconcilePersistedNodeIds(["saved", ""]);
    expect([...scene.getPersistedNodeIds()]).toEqual([dataSets[0].databaseId, "saved"]);
  });

  it("keeps a moved variable in the interactions, and drops a removed one", () => {
    const scene = new TestScene();
    const [a, b] = ["a", "b"].map((name) => new Variable({ name, input: "1" }));
    for (const variable of [a, b]) scene.variableLibrary.add(variable);
    const action = scene.onClick("SET_VARIABLE", { type: "VARIABLE", data: b });
    // Puts b in front of a. If a move were handled as a removal followed by an addition, the
    // action would lose its variable, as it does in the removal below.
    scene.variableLibrary.move(b, a, scene.history);
    expect([names(scene.variableLibrary.getAll()), action.object.data === b]).toEqual([["b", "a"], true]);
    scene.variableLibrary.remove(b);
    expect(action.object.data).toBeNull();
  });

  it("leaves nothing of a cleared project to the next", () => {
    const [paint, sound, event] = [material("Paint"), new Sound("Loop", new Blob()), new QeltEvent()];
    paint.colorConfig.texture = new TestTexture();
    const object = mesh("Chair", paint);
    const scene = new TestScene(object);
    const [variable, animation] = [new Variable({ name: "width", input: "3" }), new Animation()];
    scene.variableLibrary.add(variable);
    scene.animations.add(animation);
    scene.animations.playAnimationFromTime(animation);
    scene.soundLibrary.add(sound);
    // Clearing has to stop paused sounds as well, which the spy below checks.
    scene.soundLibrary.addSoundToPaused(sound);
    scene.qeltEventLibrary.add(event);
    scene.dataSetLibrary.add(new DataSet());
    scene.uiLibrary.add(new Customizer());
    scene.pluginSelections.add(new PluginSelection("S", null, [object]));
    scene.transformationStates.add(new TransformationState());
    scene.uv1Library.add(new GeometryUV1Data(paint, object, "", null));
    scene.onClick("VISIBILITY_HIDE", plugin(object));
    scene.highlightController.add(object, STROKE);
    scene.setSsrSelection(object);
    scene.copyObjectSelection(select(object));
    // This call and the next fill the base state and the cached render list, so that their size of
    // 0 later proves something.
    scene.generateBaseStateMap();
    scene.getObjectsToRender();
    // The `hdrOptions` belong to the renderer settings, which outlive the project, so their id may
    // stay active.
    const ids = [...scene.getActiveNodeIds()].filter(
      (id) => id !== scene.rendererSettings.background.hdrOptions.databaseId,
    );
    scene.markNodesPersisted(ids);
    const stop = vi.spyOn(sound, "stop");

    scene.clearLibraryData();
    expect(stop).toHaveBeenCalled();
    expect(ids.filter((id) => scene.isLiveResolvableNodeId(id) || scene.getActiveNodeIds().has(id))).toEqual(
      [],
    );
    // An empty render list also shows that clearing raised the flag, as the map cached above had
    // the chair in it.
    expect(
      [scene.getPersistedNodeIds(), scene.getBaseState(), scene.getObjectsToRender()].map(({ size }) => size),
    ).toEqual([0, 0, 0]);
    // `Paint` comes back without a change, so the name is free again.
    expect([
      scene.getSsrSelection(),
      scene.getPasteObjectData(),
      scene.materials.getNextAvailableName("Paint"),
    ]).toEqual([null, null, "Paint"]);
    expect(scene.getShareableProjectConfiguration(new Map())).toEqual({ projectStates: [] });
    // Looks `width` up by name. The error shows that the variable can no longer be read.
    const reader = new Expression({ input: "width" });
    reader.updateExpression(false);
    expect(reader.hasErrors).toBe(true);
    // Connected after the clearing, so that just what follows could reach it: a rename of the old
    // object and a trigger of the old event.
    const listener = vi.fn();
    for (const signal of [scene.tracker.sigLibraryObjectChange, scene.qeltEventLibrary.sigTriggeredEvent])
      signal.connect(listener);
    object.setName("Stale");
    event.trigger();
    expect(listener).not.toHaveBeenCalled();
  });
});

/** The paths from an object to any of the items or to a string that contains an id of one. */
function findPaths(root: object, items: readonly { readonly databaseId: string }[]): string[] {
  // Blank ids are dropped, because every string contains one and would be reported.
  const [wanted, ids] = [new Set<unknown>(items), items.map(({ databaseId }) => databaseId).filter(Boolean)];
  const [paths, found] = [new Map([[root, "library"]]), new Set<string>()];
  // The loop adds entries to the map that it goes through, and a `Map` visits those too, which
  // makes this a breadth-first walk. The same map tells which objects were met before, so cycles
  // end.
  for (const [holder, path] of paths) {
    // Gives own enumerable properties, including those that TypeScript calls private, but neither
    // the accessors of a class nor what a closure holds.
    const members = Object.entries(holder);
    // The content of a map or set isn't among its properties. Taken as pairs, both keys and values
    // are looked at.
    if (holder instanceof Map || holder instanceof Set) members.push(["entries", [...holder.entries()]]);
    for (const [key, member] of members) {
      const isId = typeof member === "string" && ids.some((id) => member.includes(id));
      // A found item isn't walked into, since its holder is what counts: an object left among the
      // roots would be reported as `library.objects.0`. Typed arrays are passed over, as each of
      // their numbers would become a member.
      if (isId || wanted.has(member)) found.add(`${path}.${key}`);
      else if (typeof member === "object" && member && !ArrayBuffer.isView(member) && !paths.has(member))
        paths.set(member, `${path}.${key}`);
    }
  }
  return [...found];
}

it("holds nothing of a cleared project, in whatever part of the library", () => {
  const { library } = buildEveryKind();
  const [object] = library.objects;
  // These four calls fill the highlights, the copied objects, the base state and the render list,
  // which could all hold on to objects.
  library.highlightController.add(object, STROKE);
  library.copyObjectSelection(select(object));
  library.generateBaseStateMap();
  library.getObjectsToRender();
  // Takes the fonts out of what has to be gone afterwards.
  const { fonts, ...emptied } = library;
  const collections = Object.values(emptied).filter((part) => part instanceof LibraryBase);
  // Has to be gathered before the clearing, while the collections still have their items.
  const content: { readonly databaseId: string }[] = [
    ...library.getAllRecursive(),
    ...library.uiLibrary.getAllRecursive(),
    ...collections.flatMap((collection): typeof content => collection.getAll()),
  ];
  library.clearLibraryData();
  const inSettings = new Set<unknown>(library.getAllUsedTextures()); // of the background and the ground plane
  const gone = content.filter((item) => !inSettings.has(item));
  // The count guards against a fixture with too little in it, for which the search would pass
  // without checking much. On failure, the paths name the holders.
  expect([gone.length > 50, findPaths(library, gone)]).toEqual([true, []]);
});

describe("highlights", () => {
  it("colours subtrees, outlines strokes and meets conditions", () => {
    const [child, other] = [mesh("Child"), mesh("Other")];
    const parent = group("G", child);
    const scene = new TestScene(parent, other);
    const isMet = (type: "ALL" | "ANY") =>
      scene.highlightController.meetsHighlightCondition(
        scene.getAllRecursive(),
        new InteractionCondition("HIGHLIGHT_ACTIVE", { type }),
        null,
      );
    // Collects the tasks with a mock and reduces each to its object names and its weight.
    const getOutlines = () => {
      const addSelectionTask = vi.fn();
      scene.highlightController.createSelectionTasks({ addSelectionTask });
      return addSelectionTask.mock.calls.map(([{ selection, weight }]) => [
        ...names(selection.getObjects()),
        weight,
      ]);
    };
    for (const settings of [STROKE, { ...STROKE, type: "FILL" as const }]) {
      scene.interactions.sigHighlightRequest.emit({ object: parent, add: true, settings });
    }
    // The child gets its colour from the highlight of its parent. The stroke gives one outline for
    // the group, not one for each mesh.
    expect([child.getHighlightColor()?.toArray(), getOutlines()]).toEqual([[1, 0, 0, 0.5], [["G", 2]]]);
    // Other isn't highlighted, which is enough to fail `ALL`.
    expect([isMet("ANY"), isMet("ALL")]).toEqual([true, false]);
    // A request without an object clears everything, the fill included, though the settings passed
    // here are those of a stroke.
    scene.interactions.sigHighlightRequest.emit({ add: false, settings: STROKE });
    expect([child.getHighlightColor(), getOutlines(), isMet("ANY")]).toEqual([null, [], false]);
  });
});

describe("copy and paste", () => {
  it("pastes a skinned mesh with its own skeleton, keyframes and second UVs, any number of times", () => {
    const [hip, knee, paint] = [new BoneObject("Hip"), new BoneObject("Knee"), material("Paint")];
    hip.setChild(knee);
    const body = mesh("Body", paint);
    body.skinJoints = [hip, knee].map((bone) => new SkinJoint(bone.name, bone, new Matrix4()));
    // Just Body is selected below, yet the paste has to bring the skeleton along with it.
    const scene = new TestScene(body, hip);
    const animation = new Animation();
    animation.setKeyframe(null, { plugin: knee, path: "position_x", time: 1, value: 2 });
    scene.animations.add(animation);
    scene.uv1Library.add(new GeometryUV1Data(paint, body, "", new Float32Array([1, 2])));
    expect(scene.copyObjectSelection(select())).toBe("");
    expect(scene.copyObjectSelection(select(body))).toMatch(/^\d+$/);

    // Each call makes objects of its own from the one copy, so the two pastes share none.
    const pastes = [1, 2].map(() => scene.getPasteObjectData()!);
    expect(pastes[0].objects[0]).not.toBe(pastes[1].objects[0]);
    for (const { objects, sourceToNewObjects, uv1Data } of pastes) {
      const [newBody, newKnee] = [objects[0] as BufferObject, objects[1].children[0]];
      expect(scene.outline(objects)).toBe("Body Hip(Knee)");
      // A joint still bound to the source bone would make the copy follow the original skeleton.
      expect(newBody.skinJoints[1].joint).toBe(newKnee);
      expect(uv1Data.map((data) => data.getGeometryInstanceId())).toEqual([newBody.databaseId]);
      // `sourceToNewObjects` leads from the source bones to the pasted ones. The keyframe, value 2
      // at time 1, comes back under the new knee, beside an animation that is itself empty.
      const [pasted] = scene.getPasteAnimationData(undefined, sourceToNewObjects)!;
      expect([
        pasted.animationKeyframes?.get(newKnee)?.get("position_x")?.[0].value,
        pasted.animation?.isEmpty(),
      ]).toEqual([2, true]);
    }
    // The source has to keep its own joint, however often it is pasted.
    expect(body.skinJoints[1].joint).toBe(knee);
  });
});

describe("the exporter", () => {
  it("exports the visible roots of the AR selection, and the whole scene again once that is gone", () => {
    const [shown, inactive, table] = [mesh("Shown"), mesh("Inactive"), group("Table", mesh("Leg"))];
    // The bare `BufferObject` turns up in no result below, not even in that for the whole scene.
    const scene = new TestScene(switcher("S", shown, inactive), table, new BufferObject());
    const selection = new PluginSelection("AR", null, [shown, inactive, table]);
    scene.pluginSelections.add(selection);
    // Inactive belongs to the selection too, but its switcher doesn't show it.
    expect(names(scene.exporter.getExportableObjects(selection.databaseId))).toEqual(["Shown", "Table"]);
    expect(scene.exporter.getExportableObjects("")).toEqual([]);
    scene.setARSelectionById(table.databaseId);
    // Removing the object that AR exports has to reset the id to null, which stands for the whole
    // scene. Table is gone by then, so S is what remains.
    scene.remove(table);
    expect(names(scene.exporter.getExportableObjects(scene.getARSelectionId()))).toEqual(["S"]);
  });

  it("exports a selected mesh from deep within the active variant of a switcher only", () => {
    const meshes = ["Shown", "Below the root", "Inactive"].map((name) => mesh(name));
    // Each mesh sits two groups deep, so looking at its direct parent isn't enough to tell whether
    // a switcher shows it. S lies inside a room, while T is itself a root.
    const [shown, belowRoot, inactive] = meshes.map((object) => group("Outer", group("Inner", object)));
    const { exporter } = new TestScene(
      group("Room", switcher("S", shown, inactive)),
      switcher("T", belowRoot),
    );
    const exported = meshes.map(({ databaseId }) => names(exporter.getExportableObjects(databaseId)));
    expect(exported).toEqual([["Shown"], ["Below the root"], []]);
  });

  it("publishes and previews what is visible or can become so", async () => {
    const [lid, junk, rig, spare] = [
      group("Lid", mesh("Knob")),
      mesh("Junk"),
      group("Rig", new Camera()),
      material("Spare"),
    ];
    // Three hidden roots with different fates: an interaction can show Lid, Rig has a camera in
    // it, and nothing speaks for Junk.
    for (const object of [lid, junk, rig]) object.setVisible(false);
    const box = mesh("Box");
    const scene = new TestScene(box, lid, junk, rig, new BufferObject());
    scene.materials.add(spare);
    scene.uiLibrary.add(new Customizer());
    scene.onClick("VISIBILITY_SHOW", plugin(lid));
    scene.onClick("MATERIAL_SWITCHER_SPECIFIED", plugin(box), {
      material: { type: "MATERIAL", data: spare },
    });
    // The last argument refers to no object, which keeps this interaction out of the preview.
    scene.onClick("VISIBILITY_HIDE", plugin(box), {}, { type: "PLUGIN", data: null });
    const { plugins, interactions } = scene.exporter.getPreviewableObjects();
    // The list is flat: Knob and Camera follow their parents as entries of their own.
    expect(names(plugins)).toEqual(["Box", "Lid", "Knob", "Rig", "Camera"]);
    expect(names(interactions)).toEqual(["VISIBILITY_SHOW", "MATERIAL_SWITCHER_SPECIFIED"]);
    // Works on the scene itself. Junk, the bare mesh and the customizer are gone afterwards, while
    // Spare stays for the interaction that switches to it.
    await scene.exporter.processLibraryObjectsForPublish();
    expect([scene.outline(), scene.uiLibrary.isEmpty(), scene.materials.contains(spare)]).toEqual([
      "Box Lid(Knob) Rig(Camera)",
      true,
      true,
    ]);
  });
});
