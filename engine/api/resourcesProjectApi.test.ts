/** The client against the local platform, over real sockets. Its schema refuses every document that is not valid. */
import { randomBytes, randomUUID } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { unzipSync } from "fflate";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { WORKSPACES } from "../../localPlatform/sample/workspaces";
import { type LocalPlatform, startPlatform } from "../../localPlatform/server";
import { BinaryStore } from "../../localPlatform/state/binaryStore";
import { GRAPHQL_PATH } from "../../shared/auth/urls";
import { permissionsOf } from "../../shared/permissions";
import { PLATFORM_DOMAIN } from "../../shared/platformDomain";
import { NamedBlob } from "../core/files/files";
import { getUrlOfHash } from "../core/platform/contentUrls";
import { uuidToUuidBase62 } from "../core/uuid";
import { buildEveryKind, makeMaterial, makeMesh, makeTexture } from "../loading/testing/everyKind";
import { TestProject } from "../loading/testing/testProject";
import { fetchCurrentUser } from "./identity/cloudUser";
import { fetchFolderInfo, fetchWorkspace, getWorkspaceFolders } from "./requests/workspaceQueries";
import { ResourcesProjectApi } from "./resourcesProjectApi";
import type { SaveProjectArguments } from "./saving/saveProject";
import { uploadBinariesIfNeeded } from "./saving/uploadBinaries";
import { connectAs, type Send } from "./testing/platformClient";

/**
 * The first workspace and its first folder are the usual target of the saves. One test also uses
 * folders[3], so the sample needs at least four folders.
 */
const [{ id: workspaceId, folders }] = WORKSPACES;
const folderId = folders[0].id;
const cloud = "www";
const api = new ResourcesProjectApi(cloud);
/**
 * Taken before anything is stubbed: signIn and the stubbed timer need the real functions, while
 * the client under test meets the stubs.
 */
const { fetch: realFetch, setTimeout: realTimeout } = globalThis;
/**
 * One folder serves the whole run, so whatever a test stores is still there for the tests after it
 * and after a restart of the platform.
 */
const dataFolder = mkdtempSync(join(tmpdir(), "orbiden-saving-"));

let platform: LocalPlatform;
let send: Send;
/**
 * The methods of the requests since the last intercept, in order. A request is added before tamper
 * runs, so tamper sees a length of 1 during the first request.
 */
let requests: string[];

/** `tamper` stands between the client and the network. */
function intercept(tamper: Send = (url, init) => send(url, init)): void {
  requests = [];
  vi.stubGlobal("fetch", (url: string, init?: RequestInit) => {
    requests.push(init?.method ?? "GET");
    return tamper(url, init);
  });
}

/**
 * Replaces the shared send; null connects without a user. The default tamper looks send up at each
 * request, so a change of user takes effect without another intercept.
 */
async function signIn(name: string | null): Promise<void> {
  send = await connectAs(platform.url, name, realFetch);
}

/** A cube with a texture that the platform has never seen. */
async function prepareSave(
  name: string,
  id: string = randomUUID(),
  publish = false,
): Promise<SaveProjectArguments> {
  const project = new TestProject();
  const texture = makeTexture("Wood", randomUUID());
  const material = makeMaterial("Oak", texture);
  project.library.textures.add(texture, null);
  project.library.materials.add(material, null);
  project.add(makeMesh(material), name);
  project.library.projectInfo.setName(name).setModelUuidToSave(id);
  // The thumbnail's bytes are the name itself, so saves with different names carry different
  // pictures. A published copy is also saved as a subset.
  const nodesToSave = await project.save({ thumbnail: { blob: new Blob([name]) }, publish, subset: publish });
  return {
    projectId: nodesToSave.rootNodes[0],
    originalProjectId: id,
    folderId,
    nodesToSave,
    qeltVersion: "4.6.2",
  };
}

/**
 * Downloads the project and opens it again, so that a comparison sees what the platform holds and
 * not the project in memory.
 */
const storedOutline = async (id: string) => (await TestProject.open(await api.downloadZip(id))).outline();

// Port 0 lets the system pick a free port, which is why signIn reads the address from
// platform.url.
beforeAll(async () => {
  platform = await startPlatform({ port: 0, dataFolder });
});
// Signing in has to come before the first request, since send has no value until then.
beforeEach(async () => {
  await signIn("ada");
  intercept();
  // Retries don't wait.
  vi.stubGlobal("setTimeout", (run: () => void, ms: number, ...rest: []) =>
    realTimeout(run, [100, 200, 250, 800, 1000, 2000].includes(ms) ? 0 : ms, ...rest),
  );
});
afterEach(() => void vi.unstubAllGlobals());
// The platform keeps its data in the folder, so it is closed before the folder is removed.
afterAll(async () => {
  await platform.close();
  rmSync(dataFolder, { recursive: true });
});

it("saves a project that outlives a restart, and uploads nothing the second time", async () => {
  // The quotes and the line break test the escaping: the name is written into the GraphQL document
  // as a literal and has to come back unchanged.
  const save = await prepareSave('Chair "A"\n');
  const id = await api.saveProject(save);
  expect(requests).toContain("PUT");
  // Starts an empty list of requests, so that the PUT of the first save doesn't count below.
  intercept();
  await api.saveProject(save);
  expect(requests).not.toContain("PUT");

  // The new platform gets the same folder, so only what was written to disk can be found again.
  // The address may have changed with the port, hence the new sign-in.
  await platform.close();
  platform = await startPlatform({ port: 0, dataFolder });
  await signIn("ada");
  const archive = await api.downloadZip(id);
  expect(Object.keys(unzipSync(archive)).slice(0, 3)).toEqual(["binaries/", "nodes/", `nodes/${id}`]);
  expect((await TestProject.open(archive)).outline()).toBe('Chair "A"\n');
});

it("publishes every kind of object, 3D text and drawings included, with all their binaries", async () => {
  const id = await api.saveProject(await prepareSave("Chair"));
  vi.spyOn(console, "warn").mockImplementation(() => {}); // the archive leaves out empty lightmaps
  const project = buildEveryKind();
  const nodesToSave = await project.save({
    thumbnail: { blob: new Blob(["image"]) },
    publish: true,
    subset: true,
  });
  // originalProjectId ties the copy to the project saved above; without it,
  // processAndSaveSharedProject would fall back on projectId.
  const snapshot = await api.saveProject({
    projectId: nodesToSave.rootNodes[0],
    originalProjectId: id,
    nodesToSave,
  });
  await api.putProps(id, { published: [snapshot] });
  // The link carries the project's id, yet the archive must hold the published copy: the project
  // itself still contains just the chair.
  const archive = await send(`https://app.${PLATFORM_DOMAIN}/p/${uuidToUuidBase62(id)}/download`);
  const outline = (await TestProject.open(await archive.arrayBuffer())).outline();
  expect(outline).toMatch(/Lettering.*Logo/);
  expect(outline).toBe(project.outline());

  // Clears the list on the client only. The save then sends no value for published, so the
  // snapshot must still be listed afterwards.
  project.library.projectInfo.setModelUuidToSave(id).setPublished([]);
  await api.saveProject({
    projectId: id,
    nodesToSave: await project.save({ thumbnail: { blob: new Blob(["image"]) } }),
  });
  expect((await api.getProject(id)).published).toEqual([snapshot]);
});

it.each([
  ["DONE", [], "DONE"],
  ["ERROR", [], "ERROR"],
  ["READY", ["RUNNING", "DONE"], "DONE"],
  ["RUNNING", ["RUNNING", "ERROR"], "ERROR"],
] as const)("waits for a job that is %s and then %j", async (status, later, outcome) => {
  // Stands in for the platform: the first request gets later[0] and the second later[1], because
  // the request is counted before this runs. For READY the answers are RUNNING and then DONE.
  intercept(async (url) =>
    Response.json({ jobId: url.split("/job/")[1], status: later[requests.length - 1] }),
  );
  const waiting = expect(api.checkRepo2JobStatus({ jobId: "7", status }));
  await (outcome === "DONE" ? waiting.resolves : waiting.rejects).toEqual({ jobId: "7", status: outcome });
  // A job that is DONE or ERROR from the start is settled without a request, so its list of later
  // states is empty.
  expect(requests).toHaveLength(later.length);
});

it("writes only documents that the schema accepts", async () => {
  const save = await prepareSave("Chair");
  const files = [{ purpose: "ar_button", file: new Blob(["image"]) }] as const;
  // With an upload and isNewProject set, storeFiles first creates the project under its id and
  // then attaches the file, so this save also covers that extra mutation.
  const id = await api.saveProject({
    ...save,
    isNewProject: true,
    nodesToSave: { ...save.nodesToSave, files },
  });
  const short = uuidToUuidBase62(id);
  const [file] = (await api.getProject(id)).files ?? [];
  expect(new TextDecoder().decode(await api.getBinary(id, file.urls?.[0] ?? ""))).toBe("image");

  const snapshot = await api.saveProject(await prepareSave("Snapshot", id, true));
  const [{ entityDataNew }] = await api.putProps(id, {
    published: [snapshot],
    keywords: ["oak"],
    zintaraSettings: {},
  });
  expect(entityDataNew).toMatchObject({ category: "PROJECT", ownerId: workspaceId, published: [snapshot] });
  expect(await api.renameProject(id, "Stool")).toEqual({ id, name: "Stool" });
  // The current view is spread in, so that the update sends a whole record with a single field
  // changed.
  const view = await api.update1Link(short, { ...(await api.get1Link(short)), access: "view_only" });
  // The short and the long form of an id lead to the same link, so one view comes back twice.
  expect(await api.get1LinksForProjects([short, id])).toEqual([view, view]);
  expect((await api.fetchProject({ projectId: snapshot, sharedProject: true })).scene.name).toBe("Snapshot");
  const [first] = await api.getAllTimestamps(id);
  expect((await api.fetchProject({ projectId: id, timestamp: first })).nodes).toHaveLength(1);

  const [copy, clone, messageId] = [randomUUID(), randomUUID(), randomUUID()];
  // The copy gets a folder that no other save here uses, so the search and the count below find
  // exactly one project. The clone names no folder and is deleted at once; further down, the home
  // folder must not list it.
  await api.postCopy({ clone: false, id, newId: copy, workspaceId, folderId: folders[3].id });
  await api.postCopy({ clone: true, id, newId: clone, workspaceId });
  await api.deleteModelForever(clone);
  expect(await api.searchProjects({ folderId: folders[3].id, archived: false }, "PRIVATE")).toMatchObject([
    { id: copy },
  ]);
  expect(await api.getProjectCount({ folderId: folders[3].id })).toBe(1);
  const [node] = await api.searchNodes({ projectId: id, category: "model", libraryItem: false });
  expect((await api.getNode(node.id)).name).toBe("Chair");
  expect(await api.getNodeCount({ projectId: id, category: "texture" })).toBe(1);
  expect(await api.keywords()).toContain("oak");
  // The three comment calls have no expectation of their own. A document that the schema refuses
  // makes the call reject, which fails the test.
  await api.postComment(id, { messageId, user: { name: "Ada" } });
  await api.putComment(id, { messageId, user: { name: "Ada Lind" } });
  await api.deleteComment(id, { messageId });

  // The project was saved into folderId, so this holds only as long as the sample's first folder
  // is the home folder.
  const home = (await getWorkspaceFolders(workspaceId, cloud)).find(({ isHomeFolder }) => isHomeFolder);
  expect(home?.models).toContain(id);
  expect(home?.models).not.toContain(clone);
  expect((await fetchFolderInfo(folderId, cloud)).workspace.id).toBe(workspaceId);
  expect(await fetchCurrentUser(cloud)).toMatchObject({
    firstName: "Ada",
    terms: "current",
    verified: true,
    geo: {},
  });
  await api.delete1Link(short);
  // From here on nobody is signed in: there is no current user and the workspace can still be
  // read, but the project's page is refused, its link having been deleted while ada was signed in.
  await signIn(null);
  expect(await fetchCurrentUser(cloud)).toBeNull();
  expect((await fetchWorkspace(workspaceId, cloud)).name).toBe("Northlight Studio");
  expect((await send(`https://www.orbiden.example/p/${short}`)).status).toBe(403);
  // When short has no leading zero, bare equals it and the request is the same as the one before.
  const bare = short.replace(/^0+/, "");
  expect((await send(`https://www.orbiden.example/p/${bare}`)).status, "without leading zeros").toBe(403);
});

it("fails, keeps the old project and can be repeated, wherever the connection is cut", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const id = await api.saveProject(await prepareSave("Version 0"));
  // The entry at index n is the error to expect when n requests get through and the next one is
  // cut. The order therefore has to match the six requests of a save that are checked below.
  const steps = [
    "Failed to check S3 existence for 2",
    "Failed to check S3 existence for",
    "fetch failed",
    "Failed to upload 1",
    "Failed to upload 1",
    "Resources request failed",
  ];
  // The last POST is the save itself, and the five requests before it only deal with binaries. A
  // change in this sequence also shifts the messages in steps.
  expect(requests).toEqual(["HEAD", "HEAD", "POST", "PUT", "HEAD", "POST"]);
  for (const [step, message] of steps.entries()) {
    const save = await prepareSave(`Version ${step + 1}`, id);
    intercept((url, init) => {
      // For step 0 the first request already has a length of 1, and 1 <= 0 is false, so it is cut.
      // For step 5 five requests pass and the sixth, the save, is cut.
      platform.setOnline(requests.length <= step);
      return send(url, init);
    });
    await expect(api.saveProject(save)).rejects.toThrow(message);
    platform.setOnline(true);
    // Takes the cutting tamper away, which would otherwise switch the platform off again during
    // the repeat.
    intercept();
    // After the failure the previous version must still be there: at step 0 that is "Version 0".
    // Then the same payload object is saved again, which works only if the failed try left it
    // intact.
    expect(await storedOutline(id)).toBe(`Version ${step}`);
    await api.saveProject(save);
  }
  expect(await storedOutline(id)).toBe("Version 6");
});

it("stores no bytes that were damaged on their way, and no project that lacks them", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const save = await prepareSave("Chair");
  // Damages just the body of the upload and lets the other requests through. The 400 expected
  // below is the platform's own refusal of these bytes.
  intercept((url, init) => send(url, init?.method === "PUT" ? { ...init, body: "damaged" } : init));
  const extras = { phase: "put", failedStatuses: "400", errorKind: "http", sentryCaptured: "false" };
  await expect(api.saveProject(save)).rejects.toMatchObject({
    message: "Failed to upload 1 binaries",
    extras,
  });
  // There is a single PUT, because a 400 is not repeated, unlike the 503 in the last test. No POST
  // follows it, so the save was never sent.
  expect(requests).toEqual(["HEAD", "HEAD", "POST", "PUT"]);

  // An empty Response has status 200, so the client takes each binary for stored and skips the
  // upload. Now the save request does go out, and the platform itself has to notice that the bytes
  // are missing.
  intercept(async (url, init) => (init?.method === "HEAD" ? new Response() : send(url, init)));
  await expect(api.saveProject(save)).rejects.toMatchObject({
    extras: { graphqlErrors: [{ message: expect.stringContaining("has not been uploaded") }] },
  });
  await expect(api.getProject(save.projectId)).rejects.toThrow();
  intercept();
  expect(await storedOutline(await api.saveProject(save))).toBe("Chair");
});

it.each([
  [null, "Nobody is signed in"],
  ["ivar", "Your role lacks the permission project_update"],
  ["emil", "Your role lacks the permission project_update"],
])("refuses the save of %s", async (name, message) => {
  // Keeps the expected failures out of the test's output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  const old = await prepareSave("Old");
  const id = await api.saveProject(old);
  const save = await prepareSave("New", id);
  await signIn(name);
  await expect(api.saveProject(save)).rejects.toThrow(message);
  // Here the refusal has to come from the save request, whereas the attempt above could already
  // end at its upload.
  await expect(api.saveProject(old)).rejects.toThrow(); // it needs no upload
  await expect(api.renameProject(id, "Taken")).rejects.toThrow();
  await signIn("ada");
  expect(await storedOutline(id)).toBe("Old");
  // The payload prepared before the refusals still works once ada is back.
  expect(await storedOutline(await api.saveProject(save))).toBe("New");
});

it("lets an editor save, but not change who has access", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  await signIn("edda");
  const short = uuidToUuidBase62(await api.saveProject(await prepareSave("Chair")));
  // An editor may choose view_only. The two changes after it each need a permission of their own,
  // which the refusal names.
  const view = await api.update1Link(short, { ...(await api.get1Link(short)), access: "view_only" });
  await expect(api.update1Link(short, { ...view, restricted: true })).rejects.toThrow(
    "project_private_link_toggle",
  );
  await expect(api.update1Link(short, { ...view, ar: { ...view.ar, enabled: true } })).rejects.toThrow(
    "project_ar_toggle",
  );
  const roles = ["view", "collaborate", "edit_2024", "manage", "manage_2024", "owner", "guest"];
  // The sizes follow the order of roles, so they have to be adjusted whenever a role gains or
  // loses a permission. The guest entry shows that a role can end up with an empty set instead of
  // an error.
  expect(roles.map((role) => permissionsOf(role).size)).toEqual([10, 22, 34, 52, 54, 59, 0]);
});

it("lists folders and projects only for roles that may", async () => {
  // Sends a query without the client's own functions and returns the message of the first error,
  // or undefined when the answer carries no errors.
  const list = async (name: string, query: string) => {
    await signIn(name);
    const body = JSON.stringify({ query });
    const headers = { "Content-Type": "application/json" };
    const { errors } = await (
      await send(`https://www.${PLATFORM_DOMAIN}${GRAPHQL_PATH}`, { method: "POST", headers, body })
    ).json();
    return errors?.[0].message;
  };
  // Each permission is paired with a query that lists what it guards: ivar has to be refused by
  // that name, and edda has to get through.
  for (const [permission, query] of [
    ["folder_list", `{ workspace(id: "${workspaceId}") { folders { items { id } } } }`],
    ["project_list", `{ folder(id: "${folderId}") { projects { items { id } } } }`],
  ]) {
    expect(await list("ivar", query)).toBe(`Your role lacks the permission ${permission}`);
    expect(await list("edda", query)).toBeUndefined();
  }
});

it("returns the size of a stored binary without reading it", async () => {
  // Nine random bytes give a binary that isn't stored yet and a size that can be recognised in the
  // header.
  const hashes = await uploadBinariesIfNeeded([new NamedBlob(new Blob([randomBytes(9)]), "a")], cloud);
  // Set only after the upload, so that just the HEAD request is watched. The spy sits on the
  // prototype because the platform runs in this process but doesn't hand out its store.
  const find = vi.spyOn(BinaryStore.prototype, "find");
  const { headers } = await send(getUrlOfHash(String(hashes.get("a"))), { method: "HEAD" });
  expect(headers.get("content-length")).toBe("9");
  expect(find).not.toHaveBeenCalled();
});

it("sends equal bytes once, and repeats an upload after a server error", async () => {
  const blob = new Blob([randomBytes(8)]);
  const onBinaryUploadComplete = vi.fn();
  // The fourth request is the first PUT. It gets a 503 without reaching the platform, and the PUT
  // after it goes through.
  intercept(async (url, init) =>
    requests.length === 4 ? new Response("", { status: 503 }) : send(url, init),
  );
  // One blob under three entries with two names, so the result has the keys a and b only.
  const binaries = ["a", "b", "a"].map((name) => new NamedBlob(blob, name));
  const hashes = await uploadBinariesIfNeeded(binaries, cloud, { projectId: "p", onBinaryUploadComplete });
  expect([...hashes.keys()]).toEqual(["a", "b"]);
  // There are two checks at the start and two uploads in uploadedCount, matching the two names,
  // but the equal bytes travel once: the second PUT is the repeat after the 503.
  expect(requests).toEqual(["HEAD", "HEAD", "POST", "PUT", "PUT", "HEAD"]);
  expect(onBinaryUploadComplete).toHaveBeenCalledWith({
    projectId: "p",
    uploadedCount: 2,
    skippedHeadCount: 0,
  });
});
