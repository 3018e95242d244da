/*
 * Saves small in-memory projects and checks which nodes and binaries the payload holds, what is
 * repaired or reported on the way, and when a save is refused. A test builds its own project,
 * edits or damages it through the library, and reads the result from the payload, the saver's
 * reports or the spies. Two tests also pack the payload and open it again, so that references are
 * checked after a full round trip. Expected name lists are ordered, with children ahead of their
 * parent.
 */
import { afterEach, expect, it, vi } from "vitest";
import { Vector3 } from "../core/math";
import { Animation } from "../interactions/animation/animation";
import type { MaterialPBR } from "../materials/materialPbr";
import { EmptyObject } from "../scene/groups/emptyObject";
import type { BufferObject } from "../scene/meshes/bufferObject";
import { DividerData } from "../ui/model/widgets/dividerData";
import { packProjectArchive } from "./archive/packProjectArchive";
import type { ProjectPayload } from "./projectPayload";
import { buildEveryKind, makeMaterial, makeMesh, makeTexture } from "./testing/everyKind";
import { TestProject } from "./testing/testProject";
import { ChangesTracker } from "./tracking/changesTracker";
import { saveSpecFromIdSet } from "./tracking/saveSpec";

/** Without the environment, the view camera and the project, which every save writes. */
const namesOf = ({ nodes }: ProjectPayload) =>
  nodes.filter(({ category }) => !/environment|camera|project/.test(category)).map(({ name }) => name);

/**
 * Lamp and Table are children of Room, and Oak with its texture hangs on the Table's mesh. The
 * tests rely on this: choosing Table must bring both along, while Lamp needs neither.
 */
function buildRoom(): TestProject {
  const project = new TestProject();
  const room = project.add(new EmptyObject(), "Room");
  project.add(new EmptyObject(), "Lamp", room);
  project.add(makeMesh(makeMaterial("Oak", makeTexture("oak"))), "Table", room);
  return project;
}

// Without this, a silenced console would stay silent in the tests that follow.
afterEach(() => vi.restoreAllMocks());

it("writes only what has changed since the project was stored", async () => {
  const project = buildRoom();
  const { library, saver } = project;
  const saveSpec = new ChangesTracker();
  library.connectChangesTracker(saveSpec);
  const first = await project.save({ saveSpec });
  const ids = first.nodes.map(({ id }) => id);
  // Being stored and being unchanged are tracked apart, so both are set for the same ids. The end
  // of this test undoes only the first for the texture, and that alone gets it written again.
  library.markNodesPersisted(ids);
  saveSpec.resetAll({ libraryObjectIds: ids, materialIds: ids, textureIds: ids });
  expect(namesOf(await project.save({ saveSpec }))).toEqual([]);

  const table = project.get<BufferObject>("Table");
  table.setPosition(new Vector3(1, 2, 3));
  // The Table's binary hasn't changed, but it goes along with its node until its hash is marked as
  // verified.
  expect((await project.save({ saveSpec })).binaries).toHaveLength(1);
  saver.markBinaryHashesVerified(first.binaries.map(({ name }) => name));
  const moved = await project.save({ saveSpec });
  // Moving Table also writes its parent Room, but not Lamp, Oak or the texture. The binary is left
  // out, yet the node must still name it, and the active nodes must still list every id of the
  // first save.
  expect([namesOf(moved), moved.binaries]).toEqual([["Table", "Room"], []]);
  expect(moved.nodes[0].binaryDependencies).toEqual([first.binaries[0].name]);
  expect(new Set(moved.activeNodes)).toEqual(new Set(ids));

  saver.clearVerifiedBinaryHashes();
  expect((await project.save({ saveSpec })).binaries).toHaveLength(1);
  saver.markBinaryHashesVerified(first.binaries.map(({ name }) => name));
  // The hashes verified just above don't cover a geometry marked as transformed, so a binary is
  // sent again.
  table.getGeometry().markTransformed();
  expect((await project.save({ saveSpec })).binaries).toHaveLength(1);

  const { colorConfig } = table.getActiveMaterial() as MaterialPBR;
  // The texture is unchanged, but a node in use refers to it, so it must be forced into the
  // payload. The material between them stays out.
  library.forgetPersistedNodeIds([colorConfig.texture?.databaseId ?? ""]);
  expect(namesOf(await project.save({ saveSpec }))).toEqual(["Table", "Room", "oak"]);
  expect(saver.getLastIncrementalPayloadRepairReport()).toMatchObject({
    forceIncludeIds: [colorConfig.texture?.databaseId],
    repairReasons: ["referenced_but_unpersisted"],
  });
});

it("leaves out materials and textures that nothing uses, and reports animations without their objects", async () => {
  const project = buildRoom();
  const lost = new Animation("Lost");
  // The animated object is never added to the project, which makes this animation droppable.
  // "Empty" has no keyframes at all and is kept: of 2 animations, 1 is dropped and 1 used.
  lost.setKeyframe(null, { plugin: new EmptyObject(), path: "position_z", time: 1, value: 5 });
  for (const animation of [lost, new Animation("Empty")]) project.library.animations.add(animation);
  const report = vi.spyOn(project.library, "throwSentryErrorCb");
  const texture = makeTexture("pine");
  project.library.textures.add(texture);
  project.library.materials.add(makeMaterial("Pine", texture));
  // Pine and its texture go without a report: the spy may be called just once, for the animation.
  expect(namesOf(await project.save())).toEqual(["Lamp", "Table", "Room", "Empty", "Oak", "oak"]);
  const message = "Dropped 1 animation(s) with no animated plugins in the active scene";
  expect(report).toHaveBeenCalledExactlyOnceWith("captureMessage", message, {
    droppedCount: "1",
    usedCount: "1",
    totalCount: "2",
  });
});

it("saves a subset as a project of its own, with what its objects need", async () => {
  const project = buildRoom();
  const ids = ["Room", "Table"].map((name) => project.get(name).databaseId);
  const payload = await project.save({
    subset: true,
    withoutSceneSettings: true,
    saveSpec: saveSpecFromIdSet(new Set(ids)),
  });
  // Oak and its texture are saved though their ids weren't chosen; Lamp is not. Table comes first,
  // hence the comparison with the second chosen id.
  expect(namesOf(payload)).toEqual(["Table", "Room", "Oak", "oak"]);
  expect(payload.nodes[0].forkedFromId).toBe(ids[1]);
  expect(payload.nodes.at(-1)).toMatchObject({ id: payload.rootNodes[0], name: "Project Name subset" });
  const copy = await TestProject.open(await packProjectArchive(payload));
  expect([copy.outline(), copy.get("Table").getActiveMaterial()?.getName()]).toEqual(["Room(Table)", "Oak"]);
});

it("removes a dependency that no node has, and keeps the other indices right", async () => {
  const project = buildEveryKind();
  const stranger = new EmptyObject();
  const [selection] = project.library.pluginSelections.getAll();
  // Copied before the set is cleared. The stranger then goes in first, so that its removal shifts
  // both others: Twin from index 1 to 0, Chair from 2 to 1.
  const members = [...selection.plugins];
  selection.plugins.clear();
  for (const member of [stranger, ...members]) selection.plugins.add(member);

  const loaded = await TestProject.open(await project.pack());
  expect(loaded.outline([...loaded.library.pluginSelections.getAll()[0].plugins])).toBe("Twin, Chair");
  expect(project.saver.getLastSaveHealReport().removedNodeRefs).toMatchObject([
    {
      ownerNodeName: "Seats",
      removedRefId: stranger.databaseId,
      previousIndex: 0,
      healReason: "no-such-node",
    },
  ]);
  expect(project.saver.getLastIncrementalPayloadRepairReport()).toMatchObject({
    unserializableIds: [stranger.databaseId],
    healedDeadRefCount: 1,
  });
});

it.each<[string, (project: TestProject) => void, string]>([
  [
    "an object that can't be written",
    (project) => {
      project.get("Lamp").type = "UNKNOWN";
    },
    "UNKNOWN",
  ],
  ["a malformed id", (project) => project.get("Lamp").setDatabaseId("lamp"), "Invalid node dependency id."],
  [
    "a duplicate id",
    (project) => project.camera.setDatabaseId(project.get("Lamp").databaseId),
    "duplicate nodes",
  ],
])("fails for %s, unless it is to skip errors", async (_, damage, message) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const project = buildRoom();
  damage(project);
  await expect(project.save()).rejects.toThrow(message);
  // A failed save must leave the saver free, as the next one starts right here.
  expect(project.saver.isSaving()).toBe(false);
  // Emptied so that the last check sees just the problem of the second save, with the text that
  // the first one threw.
  project.problems.length = 0;
  expect(namesOf(await project.save({ skipErrors: true }))).toContain("Lamp");
  expect(project.problems).toEqual([{ message: expect.stringContaining(message) }]);
});

it("refuses the 21st retry of an aborted save, but not the next save", async () => {
  vi.spyOn(console, "info").mockImplementation(() => {});
  const project = buildRoom();
  const { saver } = project;
  project.library.setMeshingInProgress(true);
  // Twenty retries resolve with null instead of throwing; the next one, made through `save`, is
  // number 21 and rejects.
  for (let i = 0; i < 20; i++) {
    saver.abort();
    expect(await saver.getNodesToSave(project.request({ retry: true }))).toBeNull();
  }
  expect([saver.getAbortReason(), saver.isSaving()]).toEqual(["Meshing", false]);
  await expect(project.save({ retry: true })).rejects.toThrow("Hold on! Project needs a moment to save.");
  expect(namesOf(await project.save())).toContain("Lamp");
});

it("describes a published copy in its project node, and drops widgets without a panel", async () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  const project = buildRoom();
  project.library.uiLibrary.add(new DividerData());
  // Neither the stray widget nor the empty thumbnail makes the save fail; each is only logged.
  await project.save({ thumbnail: { blob: new Blob([]) } });
  expect(error.mock.calls.map(([text]) => text)).toEqual([
    "Invalid uis found! removing: ",
    "Thumbnail render produced no image: scene",
  ]);

  const screenshots = [new Blob(["png"], { type: "image/png" })];
  const { nodes, binaries } = await project.save({
    publish: true,
    name: "n".repeat(300),
    thumbnail: { blob: new Blob(["abc"]) },
    screenshots,
  });
  // The thumbnail and then the screenshot end the list. The thumbnail is named by the hash of its
  // content, so its name is constant; the screenshot's isn't, so just its form is checked.
  const [thumbnail, screenshot] = binaries.slice(-2).map(({ name }) => name);
  expect([thumbnail, screenshot]).toEqual([
    "a9993e364706816aba3e25717850c26c9cd0d89d",
    expect.stringMatching(/^.{36}\.render\.png$/),
  ]);
  // The name of 300 characters is cut to 256.
  expect(nodes.at(-1)).toMatchObject({
    category: "project_published",
    name: "n".repeat(256),
    thumbnails: [thumbnail],
    screenshots: [screenshot],
    credits: [{ orbidenCredit: { authorId: "author" } }],
  });
  expect(nodes.at(-1)?.id).not.toBe(project.library.projectInfo.getModelUuidAsSaved());
});
