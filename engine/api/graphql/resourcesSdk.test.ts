/*
 * Exercises the client from endpoint search to decoded result, with fetch replaced by fakeFetch,
 * which records the requests and answers through a callback. The cases cover which URL a cloud
 * name leads to, when a probe is repeated, how network errors and silent servers end, how failed
 * responses turn into errors, and how files travel. Several tests index into the recorded
 * requests, so an additional probe or retry would break them as well.
 */
import { parse } from "graphql";
import { afterEach, expect, it, vi } from "vitest";
import { GRAPHQL_PATH } from "../../../shared/auth/urls";
import { FilePurpose } from "../enums";
import { checkAssetExists } from "../qeltFetch";
import { processFileOrRefs } from "../records/fileUploads";
import { fakeFetch } from "../testing/fakeFetch";
import { EndpointResolver } from "./endpointResolver";
import { ResourcesSDK, repoSdk, workspaceSdk } from "./resourcesSdk";

const PRODUCTION = `https://www.orbiden.example${GRAPHQL_PATH}`;
const status = (code: number, body = "") => new Response(body, { status: code });

// One test installs a fake clock that moves only when told to, and the tests after it must not
// inherit it.
afterEach(() => vi.useRealTimers());

it.each([
  ["localhost", "beta", GRAPHQL_PATH],
  ["localhost", "https://www.orbiden.example", `https://www.orbiden.example${GRAPHQL_PATH}`],
  ["localhost", "http://127.0.0.1:8080", `http://127.0.0.1:8080${GRAPHQL_PATH}`],
  ["127.0.0.1", "http://localhost:8080", `http://localhost:8080${GRAPHQL_PATH}`],
  ["app.orbiden.example", "beta", GRAPHQL_PATH],
  ["shop.test", "beta", `https://beta.orbiden.example${GRAPHQL_PATH}`],
  ["shop.test", "", GRAPHQL_PATH],
  ["shop.test", "http://localhost:3000", GRAPHQL_PATH],
  ["shop.test", "http://resources.services.internal:7123", "http://resources.services.internal:7200/graphql"],
])("finds the endpoint on %s for '%s' without a probe", async (hostname, cloud, url) => {
  // A probe would be recorded in requests, whatever its answer, so the empty list below is what
  // proves that none was sent.
  const requests = fakeFetch(() => status(500), hostname);
  expect(await new EndpointResolver().getResourcesApiUrl(cloud)).toBe(url);
  expect(requests).toEqual([]);
});

it("probes again only after its pause and while online", async () => {
  vi.useFakeTimers();
  let code = 404;
  const requests = fakeFetch(() => status(code));
  // The first resolver has no pause set and keeps its first answer; the second may probe again
  // once more than 30,000 ms have passed.
  const resolvers = [new EndpointResolver(), new EndpointResolver(30_000)];
  const resolveAfter = (ms: number, onLine: boolean) => {
    vi.advanceTimersByTime(ms);
    vi.stubGlobal("navigator", { onLine });
    return Promise.all(resolvers.map((resolver) => resolver.getResourcesApiUrl(undefined)));
  };
  expect(await resolveAfter(0, true)).toEqual([PRODUCTION, PRODUCTION]);
  code = 401;
  // At exactly 30,000 ms the pause still holds. At 30,001 ms the browser is offline, so the old
  // answer stays; with the clock unmoved but the browser online, the second resolver sees the 401
  // and switches to the relative path.
  expect(await resolveAfter(30_000, true)).toEqual([PRODUCTION, PRODUCTION]);
  expect(await resolveAfter(1, false)).toEqual([PRODUCTION, PRODUCTION]);
  expect(await resolveAfter(0, true)).toEqual([PRODUCTION, GRAPHQL_PATH]);
  // Two first probes and one repeat by the second resolver make three.
  expect(requests).toHaveLength(3);
});

it("retries network errors and sends its headers", async () => {
  // Requests 0 and 1 fail and request 2 answers, which is why the headers and the body are checked
  // on index 2.
  const requests = fakeFetch((_, i) =>
    i < 2 ? Promise.reject(new TypeError("down")) : { data: { user: { id: "u" } } },
  );
  const query = await new ResourcesSDK("www", { a: "b" }, true).query();
  expect(await query({ user: { id: true } })).toEqual({ user: { id: "u" } });
  expect(requests[2]).toMatchObject({
    url: PRODUCTION,
    init: {
      method: "POST",
      headers: { "Content-Type": "application/json", "x-request-force-sync": "true", a: "b" },
      body: '{"query":"query  {user  {id}}","variables":{}}',
    },
  });
});

it("gives up a server that accepts a request and never answers", async () => {
  const limit = new AbortController();
  // Both callers of AbortSignal.timeout, the operation and the asset check, get the same signal,
  // so one abort ends both without real waiting.
  vi.spyOn(AbortSignal, "timeout").mockReturnValueOnce(limit.signal).mockReturnValueOnce(limit.signal);
  fakeFetch(() => new Promise(() => {}));
  const query = await new ResourcesSDK("www").query();
  // The expectation is attached before the abort, so the rejection has a handler when it comes.
  // Awaiting it here would hang, because nothing has been aborted yet.
  const failure = expect(query({ user: { id: true } })).rejects.toThrow("too late");
  const isServed = checkAssetExists("/ar/data/chair.glb");
  limit.abort(new Error("too late"));
  await failure;
  expect(await isServed).toBe(false);
});

// In order: a JSON error body whose details become extras, a body that is no JSON and serves as
// the message itself, an empty body with a success status, and GraphQL errors inside a successful
// response.
it.each([
  [
    status(409, '{"message":"Taken","details":{"id":1}}'),
    { message: "Taken", statusCode: 409, extras: { id: 1 } },
  ],
  [status(401, "<html>"), { message: "<html>", type: "Unauthorized" }],
  [status(200), { message: "Could not parse JSON response", extras: { response: "" } }],
  [
    { data: {}, errors: [{ message: "No", extensions: { code: "UNAUTHENTICATED" } }] },
    { message: "No", type: "Unauthorized" },
  ],
])("rejects failed responses (%#)", async (response, error) => {
  fakeFetch(() => response);
  await expect((await repoSdk("www"))("query")({ user: { id: true } })).rejects.toMatchObject(error);
});

it("sends workspace queries to the same endpoint", async () => {
  const requests = fakeFetch(() => ({ data: {} }));
  await (await workspaceSdk("www"))("query")({ user: { id: true } });
  expect(requests.map(({ url }) => url)).toEqual([PRODUCTION]);
});

it("sends files as a multipart request", async () => {
  const requests = fakeFetch(() => ({ data: {} }));
  // processFileOrRefs adds the blobs to this object, so it has to run before the mutation is sent.
  // Numbering starts at 3, which gives varObject3 and varObject4.
  const variables = {};
  const stored = { purpose: "render", urls: ["u"] };
  const uploads = [FilePurpose.IMPORT, FilePurpose.THUMB_CUSTOM].map((purpose) => ({
    file: new Blob([purpose]),
    purpose,
  }));
  const files = await processFileOrRefs([stored, ...uploads], variables, 3);
  const mutate = (await new ResourcesSDK("www").mutation())();
  // The name ends in a quote followed by $varObject3. In the document that quote is escaped, so
  // the text must stay a string while the real placeholders in urls lose their quotes.
  await mutate({ updateProject: [{ name: 'x"$varObject3', files }, { id: true }] }, { variables });

  const form = requests[0].init.body as FormData;
  const operations = JSON.parse(form.get("operations") as string);
  expect(operations).toEqual({
    query:
      'mutation ($varObject3: SHA1HashOrUpload!, $varObject4: SHA1HashOrUpload!) {updateProject(name: "x\\"$varObject3",\n' +
      'files: [{purpose: "render", urls: ["u"]}, {sizes: [6], urls: [$varObject3], status: ["saved"], purpose: "import"}, ' +
      '{sizes: [15], urls: [$varObject4], purpose: "customThumbnail"}])  {id}}',
    variables: { varObject3: null, varObject4: null },
  });
  parse(operations.query);
  expect(form.get("map")).toBe('{"0":["variables.varObject3"],"1":["variables.varObject4"]}');
  // Field "1" is the second upload: its file name is the variable's path, and its 15 bytes match
  // the size in the query.
  const file = form.get("1") as File;
  expect([file.name, await file.text()]).toEqual(["variables.varObject4", "customThumbnail"]);
});
