/*
 * Runs the platform as a real HTTP server on a temporary data folder and talks to it as the app, a
 * browser or a shop's page would. A small client keeps the session cookie and sends the production
 * host in forwarded headers, so a single local server can answer for all hosts. The tests share
 * that server, and its state is reset before each of them. They cover GraphQL, accounts and
 * sessions, sharing, uploads, limits, direct requests and simulated failures. Where the app has
 * code for a response, it does the parsing.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { get } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { unzipSync } from "fflate";
import { type GraphQLNamedType, type GraphQLOutputType, getNamedType, isObjectType } from "graphql";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { NodeCategory } from "../engine/api/enums";
import { deployment } from "../engine/core/platform/deployment";
import { ProdAppConfig } from "../engine/core/settings/projectDefaults";
import { parseAuthCallback } from "../shared/auth/callback";
import { parseGateProbe } from "../shared/auth/gateProbe";
import { fetchSessionUser, MINIMAL_SESSION_USER_QUERY, SESSION_USER_QUERY } from "../shared/auth/session";
import { AUTH_CALLBACK_URL, GRAPHQL_PATH, loginUrl, PRODUCTION_ORIGIN } from "../shared/auth/urls";
import { parseSharedProjectPayload } from "../shared/qelt3/fromSharedProject";
import { uuidToShortId } from "../shared/shortId";
import { SAMPLE_PASSWORD } from "./sample/accounts";
import { type Project, WORKSPACES } from "./sample/workspaces";
import { type LocalPlatform, startPlatform } from "./server";
import type { Caller } from "./services/graphql/caller";
import { rootResolvers, schema } from "./services/graphql/executeGraphql";

const dataFolder = mkdtempSync(join(tmpdir(), "platform-"));
/**
 * Not a constant: the restart test puts a new server here, and later tests and the final cleanup
 * use that one.
 */
let platform: LocalPlatform;
beforeAll(async () => {
  // Port 0 lets the operating system choose a free port, so test runs side by side don't collide.
  // The tests read the real one from the server's URL.
  platform = await startPlatform({ port: 0, dataFolder });
});
// Undoes sign-ups, changed views and counted password attempts, so that no test depends on those
// before it.
beforeEach(() => platform.reset());
afterAll(async () => {
  // The server is closed before its folder goes, so that it can't write there afterwards.
  await platform.close();
  rmSync(dataFolder, { recursive: true });
});

const projects = WORKSPACES.flatMap((workspace) => workspace.folders.flatMap((folder) => folder.projects));
/**
 * Returns the first project whose name has this beginning. The exclamation mark only quiets the
 * type checker: a misspelt name gives undefined and fails where it is used.
 */
const projectNamed = (start: string): Project => projects.find(({ name }) => name.startsWith(start))!;

/** A client that requests the platform's real URLs and keeps its cookie, as the app's host does. */
class Client {
  cookie = "";

  async fetch(url: string, init: RequestInit = {}): Promise<Response> {
    const { host, pathname, search } = new URL(url, PRODUCTION_ORIGIN);
    const headers = { Cookie: this.cookie, "X-Forwarded-Host": host, "X-Forwarded-Proto": "https" };
    // Redirects aren't followed, because tests read the Location header and its target may be a
    // production URL. The headers come after the spread of `init`, which would otherwise replace
    // them all, and the caller's own headers win over the client's.
    const response = await fetch(platform.url + pathname + search, {
      redirect: "manual",
      ...init,
      headers: { ...headers, ...(init.headers as Record<string, string>) },
    });
    // Reads the first Set-Cookie header alone and keeps its name and value without the attributes.
    // After signing out the value is empty, and the client goes on sending it.
    const [cookie] = response.headers.getSetCookie();
    if (cookie) this.cookie = cookie.split(";")[0];
    return response;
  }

  post(path: string, body: unknown): Promise<Response> {
    const headers = { "Content-Type": "application/json" };
    return this.fetch(path, { method: "POST", headers, body: JSON.stringify(body) });
  }

  submit(url: string, fields: Record<string, string>): Promise<Response> {
    // With a URLSearchParams body, `fetch` sets the content type of an HTML form by itself.
    return this.fetch(url, { method: "POST", body: new URLSearchParams(fields) });
  }

  /**
   * Returns the parsed response with its `data` and `errors`. A refused query doesn't throw here,
   * so each test has to look at the errors.
   */
  async query(query: string, variables?: object) {
    return (await this.post(GRAPHQL_PATH, { query, variables })).json();
  }

  user() {
    // Uses the app's own code for reading the user, which also checks that this code understands
    // the platform's responses.
    return fetchSessionUser((query) => this.query(query));
  }

  /**
   * Takes the lower-case first name of a sample account and returns the client itself, so that a
   * test can create and sign in one in a single expression.
   */
  async signedIn(name: string): Promise<this> {
    const email = `${name}@orbiden.example`;
    const { status } = await this.post("/api/auth/native/email/login", { email, password: SAMPLE_PASSWORD });
    expect(status).toBe(200);
    return this;
  }
}

/**
 * A new client each time, with a session of its own.
 */
const ada = () => new Client().signedIn("ada");

it("executes every GraphQL document of the app", async () => {
  const client = await ada();
  const { id } = (await client.user())!;
  const [workspace] = WORKSPACES;
  const [folder] = workspace.folders;
  const [project] = folder.projects;
  // Each entry has a query and, where it needs them, variables. The ids come from the samples, or
  // from the signed-in user.
  const documents: [string, object?][] = [
    [SESSION_USER_QUERY],
    [MINIMAL_SESSION_USER_QUERY],
    ["query __orbidenConnectivityProbe { __typename }"],
    ["{ policies { gdprVersion touVersion gdprEffectiveAt touEffectiveAt } }"],
    [
      "mutation AcceptGdprAndTou($id: UUID!, $gdpr: Boolean, $tou: Boolean) { acceptGdprAndTou(id: $id, gdpr: $gdpr, tou: $tou) { id } }",
      { id, gdpr: true, tou: true },
    ],
    [
      "mutation UpdateUser($id: UUID!, $firstName: String, $lastName: String, $username: String, $questionnaire: QuestionnaireInputObjectType) { updateUser(id: $id, firstName: $firstName, lastName: $lastName, username: $username, questionnaire: $questionnaire) { id } }",
      { id, questionnaire: { occupation: { value: "Research" } } },
    ],
    [
      "mutation UpdateUserEmailDetails($userId: UUID!, $newsletter: Boolean) { updateUserEmailDetails(userId: $userId, newsletter: $newsletter) { id } }",
      { userId: id, newsletter: true },
    ],
    ["{ user { emailDetails { verificationToken } } }"],
    ["{ user { workspaces { items { id name picture ordering } } } }"],
    [
      "query ($id: UUID!) { workspace(id: $id) { folders { items { id name ordering } } } }",
      { id: workspace.id },
    ],
    [
      "query ($folderId: UUID!, $deleted: BooleanFilter) { folder(id: $folderId) { projects(deleted: $deleted) { items { id name description keywords picture published kavrelVersion deleted } } } }",
      { folderId: folder.id, deleted: { filter: "equal_to", value: false } },
    ],
    [
      "query ($folderId: UUID!) { folder(id: $folderId) { projects { items { id name picture kavrelVersion updatedAt published } } } }",
      { folderId: folder.id },
    ],
    [
      "query ($id: UUID!) { project(id: $id) { id name description keywords picture published kavrelVersion } }",
      { id: project.id },
    ],
    ["query ($id: UUID!) { project(id: $id) { files { urls } } }", { id: project.id }],
    ["query ($id: UUID!) { project(id: $id) { view } }", { id: project.id }],
    ["query ($id: UUID!) { project(id: $id) { scene files { purpose urls } } }", { id: project.id }],
  ];
  for (const [query, variables] of documents) {
    const response = await client.query(query, variables);
    // The query is the message of the assertion, so a failure names the document.
    expect(response.errors, query).toBeUndefined();
    // A nullable field can be null without any error, so the absence of errors alone wouldn't
    // prove that the document found something.
    expect(Object.values(response.data)[0], query).not.toBeNull();
  }
  // Shows that the mutation in the list above was stored and not just accepted.
  expect((await client.user())?.profile.occupation).toBe("Research");
});

/** The fields that these queries return no value for: the samples have none, or only other operations return the type. */
const EMPTY_FIELDS = `
  CommentNode.createdAt CommentNode.id EmailInvitationNode.createdAt EmailInvitationNode.email
  EmailInvitationNode.id EmailInvitationNode.permission EmailInvitationNode.status
  EmailInvitationNode.workspace File.sizes File.status NodeNode.createdAt NodeNode.forkedFromId
  NodeNodeBase.forkedFromId NodeNodePaginated.cursor NodeNodePaginated.remaining OperationResult.result
  ProjectNode.forkedFromId ProjectNode.imports ProjectNodePaginated.cursor ProjectNodePaginated.remaining
  ProjectStateNode.id ProjectStateNode.state SharedProjectNode.createdAt SharedProjectNode.id TokenNode.id
  TokenNode.name TokenNode.type UploadLink.hash UploadLink.key UploadLink.uploadUrl
  UserEmailDetailsNode.notifyComments UserEmailDetailsNode.undeliverable
  UserEmailDetailsNode.verificationToken UserLocationDetailsNode.geo UserNode.biography UserNode.createdAt
  UserNode.internalNotes UserNode.picture UserWorkspaceNodePaginated.cursor
  UserWorkspaceNodePaginated.remaining WorkspaceFolderNodePaginated.cursor
  WorkspaceFolderNodePaginated.remaining WorkspaceNode.createdAt WorkspaceNode.customDomain`;

// The first part compares names of root fields. The second asks for every field it can reach and
// collects those that never had a value, which have to be exactly the known ones.
it("has a resolver or a property for every field of its GraphQL schema", async () => {
  const roots = { ...schema.getQueryType()!.getFields(), ...schema.getMutationType()!.getFields() };
  // Just the names of the resolvers are read and none is called, so an empty platform is enough.
  const resolvers = rootResolvers({ platform: {} } as Caller, new Map());
  expect(Object.keys(roots).filter((name) => !(name in resolvers))).toEqual([]);

  const fieldsOf = (type: GraphQLOutputType) => {
    // Removes the list and non-null wrappers, so that a list of nodes is treated like a single
    // node. Scalars and enums have no fields and give an empty list.
    const named = getNamedType(type);
    return isObjectType(named) ? Object.values(named.getFields()).map((field) => ({ named, ...field })) : [];
  };
  // Builds a selection of all fields, at any depth. `parents` holds the types the path has come
  // through, and fields that lead back to one of them are left out. Without this, a workspace
  // would select its folders, each folder its workspace, and so on without end.
  const selectAll = (type: GraphQLOutputType, parents: readonly GraphQLNamedType[] = []): string => {
    const wanted = fieldsOf(type).filter((field) => !parents.includes(getNamedType(field.type)));
    const names = wanted.map(({ name, named, type }) => name + selectAll(type, [...parents, named]));
    return names.length > 0 ? `{ ${names.join(" ")} }` : "";
  };
  // Leaves out the introspection types, whose names start with two underscores, and the two root
  // types, which the first part has covered.
  const types = Object.values(schema.getTypeMap()).filter(
    ({ name }) => !/^(?:__|Query$|Mutation$)/.test(name),
  );
  // Starts with every field of the object types, written as "Type.field"; the walk below strikes
  // out those for which it sees a value.
  const empty = new Set(
    types
      .flatMap((type) => (isObjectType(type) ? fieldsOf(type) : []))
      .map(({ named, name }) => `${named}.${name}`),
  );
  // Walks a result along with its type. Wrapping and flattening the value lets one loop handle
  // both a single record and a list.
  const look = (type: GraphQLOutputType, value: unknown): void => {
    for (const record of [value].flat() as Record<string, unknown>[]) {
      for (const { name, named, type: fieldType } of fieldsOf(type)) {
        // Missing and null both count as no value. An empty list counts as a value for its own
        // field, but the fields of its items stay unseen.
        if ((record[name] ?? null) === null) continue;
        empty.delete(`${named}.${name}`);
        look(fieldType, record[name]);
      }
    }
  };
  const client = await ada();
  const [workspace] = WORKSPACES;
  const [folder] = workspace.folders;
  const calls = [
    ...["user", "policies", "allNodes", "allProjectsPaginated(limit: 5)"],
    ...[`workspace(id: "${workspace.id}")`, `folder(id: "${folder.id}")`],
    `project(id: "${folder.projects[0].id}")`,
  ];
  for (const call of calls) {
    // The part before the bracket is the field's name: "folder(id: …)" finds `folder`, and "user"
    // is left as it is.
    const { type } = roots[call.split("(")[0]];
    // The alias gives each call the same key in the response.
    const { data, errors } = await client.query(`{ result: ${call} ${selectAll(type)} }`);
    expect(errors, call).toBeUndefined();
    look(type, data.result);
  }
  // The comparison works both ways: it fails if a field loses its value, and also if a listed one
  // gains a value. The list has to stay sorted.
  expect([...empty].sort()).toEqual(EMPTY_FIELDS.trim().split(/\s+/));
});

it("stores every kind of node", async () => {
  const query = '{ __type(name: "NodeCategoryEnum") { enumValues { name } } }';
  const { data } = await (await ada()).query(query);
  const stored = data.__type.enumValues.map(({ name }: { name: string }) => name);
  // Both sides are sorted, since the schema and the engine may list the kinds in different orders.
  expect(stored.sort()).toEqual(Object.values(NodeCategory).sort());
});

it("refuses invalid documents, anonymous requests and other users' data", async () => {
  const client = await ada();
  const [{ folders }] = WORKSPACES;
  const folderQuery = "query ($id: UUID!) { folder(id: $id) { name } }";
  // Gives the code of the first error, or undefined if the query succeeded.
  const code = async (who: Client, query: string, variables?: object) =>
    (await who.query(query, variables)).errors?.[0].extensions?.code;

  expect((await client.query("{ user { shoeSize } }")).errors[0].message).toContain("shoeSize");
  // The malformed id is tried as a variable and, on the next line, written into the query. GraphQL
  // reads these two in different ways, so the check has to hold for both.
  expect((await client.query(folderQuery, { id: "../1" })).errors).toHaveLength(1);
  expect((await client.query('{ folder(id: "../1") { name } }')).errors).toHaveLength(1);
  expect(await code(new Client(), SESSION_USER_QUERY)).toBe("UNAUTHENTICATED");
  // Emil has an account but no workspace, so this shows that being signed in isn't enough.
  expect(await code(await new Client().signedIn("emil"), folderQuery, { id: folders[0].id })).toBe(
    "FORBIDDEN",
  );
  const others = 'mutation ($id: UUID!) { updateUser(id: $id, username: "x") { id } }';
  // The folder's id serves as a well-formed UUID that isn't Ada's own, so the refusal comes from
  // the permission and not from the format.
  expect(await code(client, others, { id: folders[0].id })).toBe("FORBIDDEN");
});

it("keeps a session in one cookie until signing out", async () => {
  const client = new Client();
  const body = { email: "ada@orbiden.example", password: SAMPLE_PASSWORD };
  const [cookie] = (await client.post("/api/auth/native/email/login", body)).headers.getSetCookie();
  // These are the attributes for a request forwarded over HTTPS; a direct one gets neither Secure
  // nor Domain, which a later test checks.
  for (const attribute of ["HttpOnly", "SameSite=Lax", "Secure", "Domain=orbiden.example", "Path=/"]) {
    expect(cookie.split("; ")).toContain(attribute);
  }
  expect((await client.user())?.username).toBe("Ada Lind");
  const files = readdirSync(dataFolder).filter((name) => name.endsWith(".json"));
  const stored = files.map((name) => readFileSync(join(dataFolder, name), "utf8"));
  const token = client.cookie.split("=")[1];
  // Neither the session's token nor the password may appear as plain text in the stored files.
  for (const secret of [token, SAMPLE_PASSWORD]) expect(stored.join()).not.toContain(secret);

  // A second client with a copy of the cookie. Signing out has to end the session on the server:
  // clearing the first client's cookie wouldn't affect this copy.
  const stolen = Object.assign(new Client(), { cookie: client.cookie });
  await client.fetch("/api/auth/logout", { method: "POST" });
  expect(await stolen.user()).toBeNull();
});

/**
 * A valid sign-up without an address. The cases below add one and spoil a single thing, so that
 * the expected error has one cause.
 */
const signup = {
  firstname: "Liv",
  lastname: "Ness",
  password: "long enough",
  gdpr: true,
  tou: true,
  mails: false,
};
// Each row has the form's type, its body, the expected status and the expected error code. Greta's
// account belongs to a provider, which gives another error than a wrong password.
it.each([
  ["login", { email: "nobody@orbiden.example", password: "x" }, 404, "account_not_found"],
  ["login", { email: "greta@orbiden.example", password: "x" }, 409, "email_registered_elsewhere"],
  ["login", { email: "ada@orbiden.example", password: "x" }, 401, "authentication_failed"],
  ["signup", { ...signup, email: "ada@orbiden.example" }, 409, "email_already_exists"],
  ["signup", { ...signup, email: "greta@orbiden.example" }, 409, "email_registered_elsewhere"],
  ["signup", { ...signup, email: "liv@orbiden.example", tou: false }, 400, "consent_required"],
  ["signup", { ...signup, email: "liv@orbiden.example", password: "short" }, 400, "authentication_failed"],
])("refuses a %s of %j", async (type, body, status, error) => {
  const response = await new Client().post(`/api/auth/native/email/${type}`, body);
  expect([response.status, (await response.json()).error]).toEqual([status, error]);
});

it("rate-limits password guesses", async () => {
  const client = new Client();
  const guess = async () =>
    (await client.post("/api/auth/native/email/login", { email: "ada@orbiden.example", password: "x" }))
      .status;
  const statuses = [];
  // The guesses run one after the other, so that the statuses are in the order of the attempts.
  // Five are answered as wrong, and the sixth is refused for its number.
  for (let i = 0; i < 6; i++) statuses.push(await guess());
  expect(statuses).toEqual([401, 401, 401, 401, 401, 429]);
});

it("lets a new user in once the e-mail address is confirmed", async () => {
  const client = new Client();
  await client.post("/api/auth/native/email/signup", { ...signup, email: "liv@orbiden.example" });
  // Signing up opens a session at once, but the address is still unconfirmed and the profile
  // incomplete.
  expect(await client.user()).toMatchObject({
    emailVerified: false,
    profile: { complete: false, firstName: "Liv" },
  });
  expect((await client.post("/api/auth/resend-verification", {})).status).toBe(200);
  // The letters page takes the place of a mailbox, and the link is cut from its HTML. It is the
  // first link on the page.
  const [link] = /\/api\/auth\/email-verification\/[\w-]+/.exec(
    await (await client.fetch("/letters/")).text(),
  )!;
  const reader = new Client();
  // The elements are evaluated from left to right, so the second request follows the first: a link
  // works once and is then unknown.
  expect([(await reader.fetch(link)).status, (await reader.fetch(link)).status]).toEqual([200, 404]);
  // The link also signs in the browser that opens it, and the client that signed up sees the
  // confirmation in its older session.
  for (const who of [reader, client]) {
    expect(await who.user()).toMatchObject({ email: "liv@orbiden.example", emailVerified: true });
  }
});

it("lets no page of another site act for the user", async () => {
  const client = await ada();
  // A link is used up once it works, so the test needs several: the three kinds of visit take the
  // links 0 to 2, and link 3 is opened in each round.
  for (const name of ["liv", "eva", "ida", "kai"])
    await new Client().post("/api/auth/native/email/signup", { ...signup, email: `${name}@orbiden.example` });
  const letters = await (await client.fetch("/letters/")).text();
  const verifications = letters.match(/\/api\/auth\/email-verification\/[\w-]+/g)!;
  // An image on the platform's own page, which requests a URL without the user choosing to open
  // it.
  const image = { headers: { "Sec-Fetch-Site": "same-origin", "Sec-Fetch-Dest": "image" } };
  // A link followed from another site.
  const link = { headers: { "Sec-Fetch-Site": "cross-site", "Sec-Fetch-Dest": "document" } };
  // The second is the text "null", which browsers send for pages without a usable origin. The
  // third begins with the platform's own name, so comparing beginnings wouldn't be enough.
  for (const origin of ["https://evil.example", "null", "https://orbiden.example.evil.example"]) {
    const form = {
      method: "POST",
      headers: { Origin: origin },
      body: new URLSearchParams({ email: "vera" }),
    };
    for (const path of ["/login/", GRAPHQL_PATH, "/api/auth/logout", "/dashboard/"])
      expect((await client.fetch(path, form)).status, path).toBe(403);
  }
  // The request comes from the same origin, but the Referer shows that a share page caused it,
  // whose content belongs to a project.
  const project = { headers: { "Sec-Fetch-Site": "same-origin", Referer: "http://127.0.0.1:1/p/a" } };
  for (const [i, visit] of [image, link, project].entries()) {
    await client.fetch("/api/auth/logout", visit);
    // Opened as a document but without the site header. Whatever happens to the link, Ada's
    // session may not be exchanged for another account's.
    await client.fetch(verifications[3], { headers: { "Sec-Fetch-Dest": "document" } });
    expect(await client.user()).toMatchObject({ email: "ada@orbiden.example" });
    const visitor = new Client();
    await visitor.fetch(verifications[i], visit);
    // A client without a session may not get one from such a visit either.
    expect(await visitor.user()).toBeNull();
  }
  await client.fetch("/api/auth/logout"); // as a browser that the app opens there
  expect(await client.user()).toBeNull();
});

it("keeps its hosts apart", async () => {
  const client = await ada();
  // Share pages are found by the short form of the project's id, the other routes by the id of a
  // publication.
  const [id, share] = [await publishedId(client, projectNamed("Solveig")), projectNamed("Solveig").id];
  const hosts = ["www", "app", "public", "cloudfront"];
  // The statuses come in the order of `hosts`, so [200, 200, 404, 404] reads: found on www and
  // app, unknown on public and cloudfront.
  const statuses = (path: string) =>
    Promise.all(
      hosts.map(async (host) => (await client.fetch(`https://${host}.orbiden.example${path}`)).status),
    );
  expect(await statuses(`/p/${uuidToShortId(share)}`)).toEqual([200, 200, 404, 404]);
  expect(await statuses(`/api/qelt-resources/v1/public/shared_project/${id}`)).toEqual([200, 200, 404, 404]);
  expect(await statuses(`/shared_project/${id}`)).toEqual([404, 404, 200, 404]);
  for (const path of ["/login/", "/dashboard/", "/preview/", "/letters/"])
    expect(await statuses(path), path).toEqual([200, 404, 404, 404]);
});

it("leads from the pages of the share host to the website", async () => {
  const client = new Client();
  for (const path of [
    `/p/${uuidToShortId(projects.find(({ isPrivate }) => isPrivate)!.id)}`,
    "/viewer-ar/v1/",
    "/missing/",
  ]) {
    const text = await (await client.fetch(`https://app.orbiden.example${path}`)).text();
    // Relative links are resolved against the share host, as a browser there would do, so one that
    // exists on the website alone would show up as missing.
    const links = [...text.matchAll(/<a[^>]* href="(.*?)"/g)].map(
      ([, link]) => new URL(link, "https://app.orbiden.example"),
    );
    // Without this, a page with no links would pass the loop below unnoticed.
    expect(links.length).toBeGreaterThan(2);
    // Redirects are accepted, since some pages send an anonymous visitor on to the sign-in.
    for (const { href } of links) expect((await client.fetch(href)).status, href).toBeLessThan(400);
  }
});

it("lets shops' pages read what visitors see, but not on this machine", async () => {
  // `fetch` refuses a body for GET, so just the other methods get one.
  const ask = (url: string, origin: string, method = "GET") =>
    new Client().fetch(url, {
      method,
      headers: { Origin: origin, "Content-Type": "application/json" },
      body: method === "GET" ? undefined : "{}",
    });
  const shop = "https://shop.example";
  for (const [url, method] of [
    ["/geoip", "GET"],
    [GRAPHQL_PATH, "POST"],
    ["https://cloudfront.orbiden.example/", "GET"],
  ] as const) {
    const { headers } = await ask(url, shop, method);
    // The shop's origin is allowed by name but without credentials, so a browser won't let its
    // pages read responses to requests that carry the user's cookie.
    expect([
      headers.get("access-control-allow-origin"),
      headers.get("access-control-allow-credentials"),
    ]).toEqual([shop, null]);
  }
  const own = await ask(GRAPHQL_PATH, "https://app.orbiden.example", "POST");
  expect(own.headers.get("access-control-allow-credentials")).toBe("true");
  expect((await ask("/api/auth/native/email/login", shop, "POST")).status).toBe(403);
  // Bypasses the client, so no forwarded host is sent and the request counts as a direct one to
  // this machine.
  const direct = await fetch(`${platform.url}/letters/`, { headers: { Origin: shop } });
  expect(direct.headers.get("access-control-allow-origin")).toBeNull();
});

it("leads members from a private link through the sign-in to the project", async () => {
  const project = projects.find(({ isPrivate }) => isPrivate)!;
  const link = `https://app.orbiden.example/p/${uuidToShortId(project.id)}`;
  const client = new Client();
  const refusal = await client.fetch(link);
  expect(refusal.status).toBe(403);
  // Takes the target of the button on the refusal page, so the test follows the path a person
  // would.
  const [, signIn] = /class="button" href="(.*?)"/.exec(await refusal.text())!;
  const email = "ada@orbiden.example";
  const signedIn = await client.submit(signIn, { email, password: SAMPLE_PASSWORD });
  // The sign-in has to lead back to the private link itself, not to the dashboard.
  expect(signedIn.headers.get("Location")).toBe(link);
  expect((await client.fetch(link)).status).toBe(200);
  expect(await (await client.fetch(`${link}?kavrel=true`)).text()).toContain("There is no editor here");
});

it("shows a project that is saved and not shared to members only", async () => {
  const draft = projects.find(({ publications }) => publications === 0)!;
  // Gives the statuses of the share page and of its download, in this order.
  const visits = (client: Client) =>
    Promise.all(
      [`/p/${uuidToShortId(draft.id)}`, `/p/${uuidToShortId(draft.id)}/download`].map(
        async (path) => (await client.fetch(path)).status,
      ),
    );
  expect(await visits(await ada())).toEqual([200, 404]); // there is no archive yet
  expect(await visits(new Client())).toEqual([404, 404]);
  const dashboard = async (name: string) =>
    (await (await new Client().signedIn(name)).fetch("/dashboard/")).text();
  expect(await dashboard("ada")).toContain(`?project=${draft.id}`);
  expect(await dashboard("ada")).toContain(`?project=${projects[0].id}`); // shared ones are listed too
  expect(await dashboard("ivar")).not.toContain(draft.name); // his role can't browse
});

it("opens a project to whom its view says, which not every editor may change", async () => {
  const { id } = projectNamed("Solveig");
  // Changes the view as the named user, then visits the share page without a session. The result
  // pairs the error code, undefined if the change was accepted, with the visitor's status.
  const setView = async (name: string, view: object) => {
    const change = "mutation ($id: UUID!, $view: JSONObject) { updateProject(id: $id, view: $view) { id } }";
    const { errors } = await (await new Client().signedIn(name)).query(change, { id, view });
    const visit = await new Client().fetch(`/p/${uuidToShortId(id)}`);
    return [errors?.[0].extensions.code, visit.status];
  };
  expect(await setView("edda", { access: "private" })).toEqual([undefined, 403]);
  expect(await setView("edda", { access: "view_only", restricted: false })).toEqual([undefined, 200]);
  // Edda's role may change `access` but not turn on `restricted`. The refused change leaves the
  // page open, hence the 200.
  expect(await setView("edda", { access: "view_only", restricted: true })).toEqual(["FORBIDDEN", 200]);
  expect(await setView("ada", { access: "view_only", restricted: true })).toEqual([undefined, 403]);
});

it("refuses requests that would multiply its data", { timeout: 60_000 }, async () => {
  const scope = "(scope: PUBLIC)";
  // Each copy gets an alias of its own, as in "{ a0: x a1: x }". Without aliases GraphQL would
  // merge equal fields into one.
  const repeat = (count: number, field: string) =>
    `{ ${Array.from({ length: count }, (_, i) => `a${i}: ${field}`).join(" ")} }`;
  // Opens six braces, and the closing part in the query below has six as well, so both have to be
  // repeated equally often.
  const nested = "folder { workspace { folders { items { projects { items {";
  for (const query of [
    repeat(2500, `allNodes${scope} { id data }`),
    repeat(300, `allNodes${scope} { id data }`),
    `{ allProjects { ${nested.repeat(7)} id ${"} } } } } }".repeat(7)} } }`,
    `{ ${"a ".repeat(30_000)} }`,
    `mutation ${repeat(100, `createProjectState(projectId: "${projects[0].id}", state: {}) { id }`)}`,
  ]) {
    const { data, errors } = await (await ada()).query(query);
    // `data` is missing altogether rather than null or partly filled: the request is refused as a
    // whole, with one error.
    expect([data, errors.length]).toEqual([undefined, 1]);
  }
  // Browsers send text/plain to another site without asking first, so the endpoint insists on
  // another content type.
  const headers = { "Content-Type": "text/plain" };
  const body = JSON.stringify({ query: "{ policies { touVersion } }" });
  expect((await new Client().fetch(GRAPHQL_PATH, { method: "POST", headers, body })).status).toBe(415);
});

it("deletes nobody's account but one's own", async () => {
  const client = await ada();
  const { id } = (await client.user())!;
  const other = await new Client().signedIn("vera");
  expect((await other.post(`/api/auth/user/${id}/deactivate`, {})).status).toBe(403);
  expect((await client.post(`/api/auth/user/${id}/deactivate`, {})).status).toBe(200);
  // Deactivating the account ends its session too: the client still sends its cookie but is
  // nobody.
  expect(await client.user()).toBeNull();
});

/**
 * Takes the type of the target from the parameter of `loginUrl`, so the rows below can't drift
 * away from it.
 */
const page = (target: Parameters<typeof loginUrl>[0]["target"]) =>
  loginUrl({ origin: PRODUCTION_ORIGIN, target, next: AUTH_CALLBACK_URL });
// Each row has the page, the account's name, the password and the expected callback. Errors depend
// on both page and account: Greta isn't accepted on the landing page, nor Ada on the SSO page.
it.each([
  [{ kind: "email" }, "ada", SAMPLE_PASSWORD, { kind: "code" }],
  [{ kind: "social", provider: "google" }, "greta", SAMPLE_PASSWORD, { kind: "code" }],
  [{ kind: "sso" }, "sven", SAMPLE_PASSWORD, { kind: "code" }],
  [{ kind: "landing" }, "nobody", "x", { kind: "error", code: "account_not_found" }],
  [{ kind: "landing" }, "greta", "x", { kind: "error", code: "email_registered_elsewhere" }],
  [{ kind: "sso" }, "ada", "x", { kind: "error", code: "email_already_exists" }],
  [{ kind: "sso" }, "newcomer", "x", { kind: "error", code: "consent_required" }],
] as const)(
  "sends the browser from the page for %j back to the app",
  async (target, name, password, result) => {
    const browser = new Client();
    const url = page(target);
    expect(await (await browser.fetch(url)).text()).toContain('type="password"');
    const response = await browser.submit(url, { email: `${name}@orbiden.example`, password });
    const callback = parseAuthCallback(response.headers.get("location")!);
    // Matches partially, because a successful callback also carries a code that can't be known
    // beforehand.
    expect(callback).toMatchObject(result);
    // Rows that expect an error end here. The check also tells the type checker that `code` exists
    // below.
    if (callback.kind !== "code") return;

    // The app is a client of its own without the browser's cookie, so its session comes from the
    // code alone.
    const app = new Client();
    expect((await app.post("/api/auth/exchange-code", { code: callback.code })).status).toBe(200);
    expect((await app.user())?.email).toBe(`${name}@orbiden.example`);
    // The same code a second time is refused: it can be exchanged once.
    expect((await app.post("/api/auth/exchange-code", { code: callback.code })).status).toBe(400);
  },
);

it("tells who forgot the password what the samples' is", async () => {
  const text = await (await new Client().fetch(page({ kind: "email" }))).text();
  expect(text).toContain(`<b>${SAMPLE_PASSWORD}</b>`);
});

it("never redirects a signed-in browser to a foreign URL", async () => {
  const fields = { email: "ada@orbiden.example", password: SAMPLE_PASSWORD };
  // The last has no scheme, and a browser would read it as the name of another host, although it
  // begins with a slash like a local path.
  for (const next of [
    "https://elsewhere.example/",
    "orbiden-manager://auth/callback.elsewhere",
    "//elsewhere.example",
  ]) {
    const response = await new Client().submit(`/login/?${new URLSearchParams({ next })}`, fields);
    // The sign-in itself succeeds; just the foreign target is replaced by the dashboard.
    expect(response.headers.get("location")).toBe(`${PRODUCTION_ORIGIN}/dashboard/`);
  }
});

it.each([
  ["ada", null],
  ["vera", "/verify-email/"],
  ["hugo", "/usercheck/country/"],
])("responds to the gate probe of %s with %s, and closes the preview page alike", async (name, path) => {
  const client = await new Client().signedIn(name);
  const probe = async () => {
    // HEAD is what the probe sends. The status and the Location header are all that the app's
    // parser needs.
    const { status, headers } = await client.fetch("/dashboard/", { method: "HEAD" });
    return parseGateProbe({ status, location: headers.get("location") }, PRODUCTION_ORIGIN);
  };
  expect(await probe()).toEqual(path ? { blocked: true, url: PRODUCTION_ORIGIN + path } : { blocked: false });
  const preview = await client.fetch("/preview/");
  // For Ada the expected value is null, which is also what a missing Location header gives. For
  // the others, the preview page has to redirect to the same place as the dashboard.
  expect(preview.headers.get("location")).toBe(
    path && (await client.fetch("/dashboard/")).headers.get("location"),
  );
  // Of the three, just Hugo's obstacle is cleared by a form that the test can fill in.
  if (name !== "hugo") return;
  await client.submit("/usercheck/country/", { country: "Norway" });
  expect(await probe()).toEqual({ blocked: false });
});

async function publishedId(client: Client, project: Project): Promise<string> {
  const { data } = await client.query("query ($id: UUID!) { project(id: $id) { published } }", {
    id: project.id,
  });
  // Publications are listed newest first, so this is the latest one.
  return data.project.published[0];
}

it("serves a shared project in every form", async () => {
  const client = await ada();
  const id = await publishedId(client, projectNamed("Halden lounge chair"));
  const resources = "/api/qelt-resources/v1";
  const read = async (url: string) => (await client.fetch(url)).text();

  // Read with the app's parser, so the comparisons below are about the meaning of the payloads and
  // not their exact text.
  const payload = parseSharedProjectPayload(
    await read(`https://public.orbiden.example/shared_project/${id}`),
  )!;
  expect(payload.id).toBe(id);
  expect(parseSharedProjectPayload(await read(`${resources}/public/shared_project/${id}`))).toEqual(payload);
  expect(parseSharedProjectPayload(await read(`${resources}/sharedProject/${id}`))).toEqual(payload);
  const { downloadUrl } = JSON.parse(await read(`${resources}/public/shared_project/${id}/download`));
  // The route for members returns the URL as plain text, while the public one wraps it in JSON.
  expect(await read(`${resources}/sharedProject/${id}/download`)).toBe(downloadUrl);
  expect(downloadUrl).toMatch(/^https:\/\/app\.orbiden\.example\/p\/\w+\/download$/);

  const entries = unzipSync(new Uint8Array(await (await client.fetch(downloadUrl)).arrayBuffer()));
  const names = Object.keys(entries);
  // The order of the entries matters here: the two folders come first and then the node of the
  // project, under the publication's id.
  expect(names.slice(0, 3)).toEqual(["binaries/", "nodes/", `nodes/${id}`]);
  const binaries = payload.nodes.flatMap((node) => (node as { binaries: string[] }).binaries);
  expect(binaries.length).toBeGreaterThan(2);
  for (const url of binaries) {
    // Requested by a client without a session, since viewers load the binaries without signing in.
    const bytes = new Uint8Array(await (await new Client().fetch(url)).arrayBuffer());
    // A binary's URL ends in its hash, which is also its name in the archive.
    expect(entries[`binaries/${url.split("/").pop()}`]).toEqual(bytes);
  }
});

it("shows a share page's engine only public projects, and keeps their configurations", async () => {
  const visitor = new Client();
  const read = async (start: string) => {
    const query = "query ($id: UUID!) { project(id: $id) { published folder { workspace { name } } } }";
    return (await visitor.query(query, { id: projectNamed(start).id })).data.project;
  };
  expect((await read("Solveig")).folder.workspace.name).toBe("Northlight Studio");
  // A private project and a draft both look like projects that don't exist, so a visitor can't
  // learn which is which.
  expect([await read("Rondane"), await read("Halden lounge chair, next")]).toEqual([null, null]);

  const [projectId, state] = [projectNamed("Solveig").id, { projectStates: [] }];
  const create =
    "mutation ($projectId: UUID!, $state: JSONObject!) { createProjectState(projectId: $projectId, state: $state) { id } }";
  const { id } = (await visitor.query(create, { projectId, state })).data.createProjectState;
  // The visitor has no account, so the configuration is found again by its id and that of the
  // project.
  const stored = await visitor.query(`{ projectState(id: "${id}", projectId: "${projectId}") { state } }`);
  expect(stored.data.projectState).toEqual({ state });
});

it("gives visitors only so much room for configurations and usage records", async () => {
  const visitor = new Client();
  const create = (name: string) =>
    visitor.query(
      "mutation ($projectId: UUID!, $state: JSONObject!) { createProjectState(projectId: $projectId, state: $state) { id } }",
      { projectId: projectNamed(name).id, state: { image: "x".repeat(5_000_000) } },
    );
  // One state of about five million characters fits, and a second one exceeds the room for
  // visitors.
  expect((await create("Solveig")).errors).toBeUndefined();
  expect((await create("Solveig")).errors[0].message).toContain("no room");

  const log = (info: string) => visitor.post("/api/qelt-log/v1/log/pa/unloged/zintara_4?event=a", { info });
  expect((await log("x".repeat(20_000))).status).toBe(413);
  // Fills the log almost to its limit with zero bytes, so that the test needn't send thousands of
  // records.
  writeFileSync(join(dataFolder, "usage.jsonl"), Buffer.alloc(9_000_000));
  for (const info of ["last", "first"]) await log(info);
  // Parses the whole file as one JSON value, which works only if a single record is left. So the
  // filler and the record "last" are gone by then.
  expect(JSON.parse(readFileSync(join(dataFolder, "usage.jsonl"), "utf8")).record).toEqual({ info: "first" });
});

it("previews projects only for the members of their workspace", async () => {
  const client = await ada();
  const preview = async (id: string, who = client) => (await who.fetch(`/preview/?project=${id}`)).status;
  const { id } = projectNamed("Solveig");
  // An id that isn't a UUID gives a plain 404 and not a failure.
  expect([await preview(id), await preview("x")]).toEqual([200, 404]);
  // An anonymous visitor is redirected rather than told whether the project exists.
  expect(await preview(id, new Client())).toBe(302);
});

it("lists the folders for uploads in the app's order, with the home folder chosen", async () => {
  const page = await (await (await ada()).fetch("/preview/")).text();
  const names = [...page.matchAll(/<option[^>]*>([^<]+)/g)].map(([, name]) => name);
  // The last three options are the folders of the second workspace. "Watches" has no ordering and
  // comes first; the others follow with 1 and 2.
  expect(names.slice(-3)).toEqual(["Watches", "Kitchen and table", "On the move"]);
  expect(page).toContain(" selected>Seating<");
});

it("offers folders for uploads only to those who may save", async () => {
  const page = async (name: string) => {
    const client = await new Client().signedIn(name);
    return (await client.fetch("/preview/")).text();
  };
  const sentence = "Your role doesn't include saving projects.";
  const [editor, viewer] = [await page("edda"), await page("ivar")];
  // Both facts are checked for both roles, so a page that shows the list and the sentence together
  // would fail.
  expect([editor.includes("<select>"), editor.includes(sentence)]).toEqual([true, false]);
  expect([viewer.includes("<select>"), viewer.includes(sentence)]).toEqual([false, true]);
});

it("has stock environments in both folders that the engine lists", async () => {
  const names = [];
  for (const id of deployment.stockEnvironmentFolderIds) {
    const query = `{ allNodes(filters: { folderId: { values: ["${id}"] }, category: { values: [environment] } }) { name } }`;
    // Asked one after the other, so the names keep the order of the folder ids. The client isn't
    // signed in, since stock environments are open to every viewer.
    names.push((await new Client().query(query)).data.allNodes.map(({ name }: { name: string }) => name));
  }
  expect(names).toEqual([["Studio"], ["Park", "Sunset"]]);
});

it("serves the default environment and its image to anyone", async () => {
  const visitor = new Client();
  const { data } = await visitor.query(`{ node(id: "${ProdAppConfig.defaultEnvironmentId}") { binaries } }`);
  const archive = await (await visitor.fetch(data.node.binaries[0])).arrayBuffer();
  // The entry is named after the environment in lower case, which shows that the default id leads
  // to "Studio".
  expect(Object.keys(unzipSync(new Uint8Array(archive)))).toEqual(["studio.exr"]);
});

it("serves private archives to members only, on every route", async () => {
  const client = await ada();
  // The id has to be read by a member, as visitors get no such project from GraphQL.
  const id = await publishedId(client, projectNamed("Rondane"));
  const urls = [
    `https://public.orbiden.example/shared_project/${id}`,
    `/api/qelt-resources/v1/public/shared_project/${id}`,
    `/api/qelt-resources/v1/sharedProject/${id}`,
  ];
  const statuses = (who: Client) => Promise.all(urls.map(async (url) => (await who.fetch(url)).status));
  // The public host refuses even members, while the two routes on the website accept Ada's
  // session.
  expect(await statuses(client)).toEqual([403, 200, 200]);
  // For visitors the public route on the website reports 404, the other two 403.
  expect(await statuses(new Client())).toEqual([403, 404, 403]);
});

it("has an image for every published project and workspace", async () => {
  // Drafts and deleted projects may lack a picture, so they are left out.
  const owners = [
    ...WORKSPACES,
    ...projects.filter((project) => project.publications > 0 && !project.deleted),
  ];
  expect(owners.every(({ picture }) => picture !== undefined)).toBe(true);
  const client = await ada();
  const { data } = await client.query("{ user { workspaces { items { picture } } } }");
  // The picture is fetched without a session, as an image on a page would be.
  const { status, headers } = await new Client().fetch(data.user.workspaces.items[0].picture);
  expect([status, headers.get("content-type")]).toEqual([200, "image/svg+xml"]);
  for (const path of ["/ar/data/ar-button.svg", "/api/qelt-repo/v2/binary/owner/enter-xr.svg"]) {
    expect((await client.fetch(path)).status).toBe(200);
  }
});

it("returns its own URLs to a browser that requests it directly", async () => {
  // Uses the name localhost instead of the address, so the test can see that returned URLs repeat
  // the host of the request.
  const host = platform.url.replace("127.0.0.1", "localhost");
  const login = await fetch(`${host}/api/auth/native/email/login`, {
    method: "POST",
    body: JSON.stringify({ email: "ada@orbiden.example", password: SAMPLE_PASSWORD }),
  });
  const [cookie] = login.headers.getSetCookie();
  // Without forwarded headers the request is plain HTTP on a local host, where a cookie for the
  // production domain would be rejected by the browser.
  expect(cookie).not.toMatch(/Secure|Domain/);
  const response = await fetch(host + GRAPHQL_PATH, {
    method: "POST",
    headers: { Cookie: cookie.split(";")[0], "Content-Type": "application/json" },
    body: JSON.stringify({ query: "{ user { workspaces { items { picture } } } }" }),
  });
  const { picture } = (await response.json()).data.user.workspaces.items[0];
  // One local host can't have subdomains for everything, so the label of the host moves into the
  // path.
  expect(picture.startsWith(`${host}/~cloudfront/`)).toBe(true);
  expect((await fetch(picture)).status).toBe(200);
});

it.each([
  ["localhost:80", 200],
  ["rebound.example", 403],
  ["localhost.rebound.example", 403],
])("responds to the Host header %s with %i", async (host, status) => {
  // Uses `node:http`, which sends the given Host header as it is. Draining the response with
  // `resume` frees the connection.
  const received = new Promise((resolve) =>
    get(`${platform.url}/letters/`, { headers: { host } }, (response) =>
      resolve(response.resume().statusCode),
    ),
  );
  expect(await received).toBe(status);
});

it("serves the app page, but to no frame, and nothing outside its folder", async () => {
  const pageFolder = join(dataFolder, "page");
  mkdirSync(pageFolder);
  writeFileSync(join(pageFolder, "index.html"), "<title>The app</title>");
  // A second server beside the shared one, because the page folder is given at the start. It uses
  // the same data folder, in which the page folder lies.
  const server = await startPlatform({ port: 0, dataFolder, pageFolder });
  const status = async (path: string) => (await fetch(server.url + path, { redirect: "manual" })).status;
  const page = await fetch(server.url);
  expect(await page.text()).toBe("<title>The app</title>");
  expect(page.headers.get("Content-Security-Policy")).toContain("frame-ancestors 'none'");
  // The slash is encoded because `fetch` would resolve a plain "/../" before sending. Decoded, the
  // first path points above the page folder. The last one is a malformed escape, which gives 400
  // instead of 404.
  expect(await Promise.all(["/..%2Faccounts.json", "/workspace/1", "/%"].map(status))).toEqual([
    404, 404, 400,
  ]);
  // The shared cleanup doesn't know this server, so the test closes it.
  await server.close();
});

it("remembers accounts and sessions over a restart", async () => {
  const client = new Client();
  await client.post("/api/auth/native/email/signup", { ...signup, email: "liv@orbiden.example" });
  await platform.close();
  // The new server gets another port but the same folder. The client reads `platform.url` at each
  // request, so it finds the new server and sends its old cookie.
  platform = await startPlatform({ port: 0, dataFolder });
  expect((await client.user())?.email).toBe("liv@orbiden.example");
});

it("simulates failures and a lost network", async () => {
  const client = new Client();
  // The time limit turns a response that never comes into an error after 200 ms, instead of
  // blocking the test.
  const version = () => client.fetch("/zintara/version.json", { signal: AbortSignal.timeout(200) });
  // Injecting a fault returns the function that ends it. Paths are given by their beginning:
  // "/zintara/" covers the version file.
  const settle = platform.injectFault("/zintara/", 503);
  expect((await version()).status).toBe(503);
  settle();
  const release = platform.injectFault("/zintara/", "hang");
  // A hanging request ends by the client's own limit. Offline, further below, the connection
  // itself fails, which the app sees as a different error.
  await expect(version()).rejects.toThrow("timeout");
  release();
  platform.setOnline(false);
  await expect(version()).rejects.toThrow("fetch failed");
  // The server is shared, so the network is switched back on, and the last request shows that
  // nothing of the faults is left.
  platform.setOnline(true);
  expect((await version()).status).toBe(200);
});
