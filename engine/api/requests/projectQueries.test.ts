/*
 * Runs the request functions against a fake `fetch`. A test gives `fakeFetch` a responder, calls a
 * function, and checks the converted result and, where the request matters, the recorded URL or
 * query text. The constants at the top are platform records shared by the tests that read
 * projects. Besides the project queries, the tests cover binaries, thumbnails, the creation of
 * project states and the conversion of share views.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { getEnvironmentThumbnailLink } from "../../core/platform/contentUrls";
import { oldViewToResourceView, resourceViewToOldView } from "../records/shareView";
import { fakeFetch } from "../testing/fakeFetch";
import { fetchProjectFileData, getBinary, getThumbnailUrl } from "./binaries";
import { fetchProject, getJob, getProject, getProjectCount, keywords, searchNodes } from "./projectQueries";
import { createProjectStateId } from "./projectStates";

/**
 * Serves as both author and project of a credit, which is why the converted credit has "i" for
 * both ids.
 */
const party = { id: "i", name: "n", url: "u" };
const credit = { author: party, project: party, licenseLabel: "CC", timestamp: "t" };
/**
 * `data` names a binary "old" while `binaries` holds a URL. The converted node must keep the URL
 * and lose "old".
 */
const node = {
  id: "n",
  name: "N",
  category: "texture",
  data: { binaryDependencies: ["old"] },
  binaries: ["https://h/b"],
  libraryItem: false,
};
/**
 * The credits differ just in `system`: "ORBIDEN" has to become an `orbidenCredit`, and
 * "orbiden.shop" an `externalCredit`.
 */
const project = {
  id: "p",
  name: "P",
  scene: { nodeDependencies: ["n"] },
  settings: {},
  kavrelVersion: "4.0.0",
  credits: [
    { ...credit, system: "ORBIDEN" },
    { ...credit, system: "orbiden.shop" },
  ],
};
/**
 * The request body is JSON, with the GraphQL text under `query`.
 */
const queryOf = ({ init }: { init: RequestInit }): string => JSON.parse(init.body as string).query;

// Several of the tested failures are logged as well as rejected, and would clutter the test
// output.
beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});

it("reads a saved version of a project as a graph", async () => {
  const requests = fakeFetch(() => ({ data: { project: { ...project, nodes: { items: [node] } } } }));
  const { scene, nodes, rootNodes, originalRootId } = await fetchProject(
    { projectId: "p", timestamp: "1000" },
    "www",
  );
  // The timestamp "1000" counts milliseconds, so the version is one second after the epoch.
  expect(queryOf(requests[0])).toContain('project(id: "p",\nversion: "1970-01-01T00:00:01.000Z")');
  // The project has no picture. The scene then keeps one undefined thumbnail, while the project's
  // node below has an empty list.
  expect([rootNodes, originalRootId, scene.thumbnails]).toEqual([["p"], "p", [undefined]]);
  expect(nodes).toMatchObject([
    {
      type: "project",
      thumbnails: [],
      qeltVersion: "4.0.0",
      credits: [
        { orbidenCredit: { authorId: "i", projectId: "i" } },
        { externalCredit: { system: "orbiden.shop" } },
      ],
      data: { nodeDependencies: ["n"], binaryUrls: [] },
    },
    {
      type: "texture",
      libraryItem: false,
      data: { binaryDependencies: [], binaryUrls: ["https://h/b"], nodeDependencies: [] },
    },
  ]);
  expect(nodes[0]).not.toHaveProperty("zintaraSettings");
});

// The rows cover a cloud with a public content host, a cloud that becomes part of the host name, a
// cloud given as an origin, and the default.
it.each([
  ["www", "https://public.orbiden.example/shared_project/p"],
  ["beta", "https://www.beta.orbiden.example/api/qelt-resources/v1/public/shared_project/p"],
  ["https://shop.test", "https://shop.test/api/qelt-resources/v1/public/shared_project/p"],
  [undefined, "https://www.orbiden.example/api/qelt-resources/v1/public/shared_project/p"],
])("reads a shared project of %s", async (cloud, url) => {
  // A shared project is answered as a bare record, without the `data` envelope of GraphQL.
  const requests = fakeFetch(() => project);
  expect(await fetchProject({ projectId: "p", ownerId: "w", sharedProject: true }, cloud)).toMatchObject({
    scene: { category: "project_published", ownerId: "w" },
    nodes: [{ type: "project_published" }],
    originalRootId: "",
  });
  expect(requests[0].url).toBe(url);
});

it("gives up a shared project that stalls midway", async () => {
  const isInTime = new AbortController().signal;
  // The first deadline never fires and the second has already passed, so the response itself
  // arrives and it is the reading of its body that gets cut off.
  vi.spyOn(AbortSignal, "timeout")
    .mockReturnValueOnce(isInTime)
    .mockReturnValueOnce(AbortSignal.abort(new Error("too late")));
  // This stream neither delivers a chunk nor closes, so without a deadline the read would wait
  // forever.
  fakeFetch(() => new Response(new ReadableStream()));
  await expect(fetchProject({ projectId: "p", sharedProject: true })).rejects.toThrow("too late");
});

// Each row has the reply, the call, and a part of the expected message. The `getBinary` row fails
// before any request, since "a.png" is no content-delivery URL.
it.each<[unknown, () => Promise<unknown>, string]>([
  [
    {},
    () => fetchProject({ projectId: "p", sharedProject: true }),
    "shared project: Error: Shared project p response incorrect",
  ],
  [{ data: { project: null } }, () => getProject("p", "www"), "Error getting the project: "],
  [new Response("", { status: 502 }), () => getJob("j"), "get job: Error: HTTP 502: Request failed"],
  [{}, () => getBinary("p", "a.png"), "Binary URL is not a CloudFront URL (project p): a.png"],
  [{ errors: [{ message: "No" }] }, () => createProjectStateId("p", {}, "www"), "create project state id No"],
])("names the operation that failed (%#)", async (response, operation, message) => {
  fakeFetch(() => response);
  // `String` handles both kinds of rejection: `createProjectStateId` rejects with a plain string,
  // the others with errors.
  expect(await operation().catch(String)).toContain(message);
});

it("builds filters, orders keywords, and has no count after a failure", async () => {
  // One reply serves all three calls. It has no `allProjectsCount`, and one project has no
  // keywords.
  const items = [{ keywords: ["x", "10", "02"] }, {}, { keywords: ["2", "x"] }];
  const requests = fakeFetch(() => ({ data: { allNodes: [], allProjectsPaginated: { items } } }));
  await searchNodes(
    { workspaceId: "", category: "environment", folderId: "f", libraryItem: false },
    undefined,
    "www",
  );
  // The empty workspace id and the undefined scope leave no trace in the query, but `libraryItem:
  // false` is still a filter.
  expect(queryOf(requests[0])).toContain(
    '(filters: {folderId: {values: ["f"]},\ncategory: {values: [environment]},\nlibraryItem: {filter: equal_to,\nvalue: false}})',
  );
  expect(await getProjectCount({ archived: false }, "www")).toBeUndefined();
  expect(queryOf(requests[1])).toBe("query  {allProjectsCount(filters: {archived: {value: false}})}");
  // "02" counts as a word because of its leading zero, so it follows "x"; "2" comes before "10"
  // because numbers are compared by value.
  expect(await keywords("w", 1, "www")).toEqual(["2", "10", "x", "02"]);
});

it("converts share views both ways, without the button's empty values", () => {
  const view = {
    headerControls: true,
    globalSettings: { coverImage: true },
    ar: { enabledVisible: false, layout: {} },
  };
  const old = resourceViewToOldView(
    { ...view, ar: { ...view.ar, button: { enableXr: true, padding: 0 } } },
    "p",
  );
  expect(old).toMatchObject({ uuid: "p", header_controls: true, global_settings: { cover_image: true } });
  // Just the button loses empty values: its padding of 0 disappears, while `enabledVisible: false`
  // outside it survives the round trip.
  expect(old.ar.button).toStrictEqual({ enable_xr: true });
  expect(oldViewToResourceView(old)).toEqual({ ...view, ar: { ...view.ar, button: { enableXr: true } } });
});

it("finds images only on the content-delivery network", async () => {
  const url = "https://cloudfront.test/a";
  // These characters are the signature of a GIF, from which the image type below has to be found.
  fakeFetch(() => new Response("GIF89a"));
  // The custom thumbnail has no URL, so the last of the ordinary thumbnails is taken.
  expect(getThumbnailUrl({ thumbnails: ["x", url], files: [{ purpose: "customThumbnail", urls: [] }] })).toBe(
    url,
  );
  // A custom URL outside the network gives null, even though an ordinary thumbnail would have
  // qualified.
  expect(
    getThumbnailUrl({ thumbnails: [url], files: [{ purpose: "customThumbnail", urls: ["x"] }] }),
  ).toBeNull();
  // The first three pairs of characters of the 40-character id become folders in front of the
  // whole id.
  expect(getEnvironmentThumbnailLink("AB".repeat(20))).toMatch(/cloudfront.*\/AB\/AB\/AB\/(AB){20}$/);
  expect(getEnvironmentThumbnailLink("null")).toBe("");
  // The text "null" counts as no URL, so nothing is fetched.
  expect(await fetchProjectFileData({ purpose: "ar_button", urls: ["null"] }, "p")).toBeNull();
  expect((await fetchProjectFileData({ purpose: "ar_button", urls: [url] }, "p"))?.file.type).toBe(
    "image/gif",
  );
});
