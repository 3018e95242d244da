/*
 * Checks that a project can show a table from its own members-only file, but neither the content
 * of a dashboard page nor a file that doesn't match its hash. Three projects are published first
 * through the engine's own API, alike except for their name and the URL of their table. Each
 * system then opens all three in turn and tries to download the forged one.
 */
import { createHash } from "node:crypto";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { FakePhone } from "../app/platform/phone/testing/fakePhone";
import { ResourcesProjectApi } from "../engine/api/resourcesProjectApi";
import { connectAs } from "../engine/api/testing/platformClient";
import { DataSet } from "../engine/expressions/dataSet";
import { TextData } from "../engine/ui/model/widgets/textData";
import { WORKSPACES } from "../localPlatform/sample/workspaces";
import { PhoneApp } from "./phoneApp";
import { signIn, TestEnvironment } from "./testEnvironment";
import { BoxProject } from "./testProjects";

const [workspace] = WORKSPACES;
const [folder] = workspace.folders;
const SITE = "https://www.orbiden.example";
/** Where the dashboard names its visitor, when it is read as a table. */
const CELL = "B10";
/**
 * Nine line breaks put the text on row 10, and the comma leaves column A empty, so it lands in
 * B10, the cell that the projects show.
 */
const TABLE = `${"\n".repeat(9)},from a file for members`;
/** Names the file of that table, which only members may read. */
const hash = createHash("sha1").update(TABLE).digest("hex");

let env: TestEnvironment;
beforeAll(async () => {
  env = await TestEnvironment.open();
  // The API and the upload use the global fetch, so it is replaced with one signed in as ada while
  // publishing. The real one is passed in before the stub takes its place.
  vi.stubGlobal("fetch", await connectAs(env.platform.url, "ada", fetch));
  await publish("Honest", (id) => `${SITE}/ar/data/${id}/${hash}`);
  await publish("Curious", () => `${SITE}/dashboard/#table`);
  // Ends in the right hash, but behind a # sign, which is never sent to a server. The answer is
  // the dashboard, whose content has another hash.
  await publish("Forged", () => `${SITE}/dashboard/#/${hash}`);
  vi.unstubAllGlobals();
});
afterAll(() => env.close());

/** Publishes a project for members, whose text shows a cell of the table at a URL. */
async function publish(name: string, tableUrl: (projectId: string) => string): Promise<void> {
  const api = new ResourcesProjectApi("www");
  const project = new BoxProject();
  const { dataSetLibrary, projectInfo } = project.library;
  dataSetLibrary.add(new DataSet([], 0, "table"));
  // The escaped dollar sign leaves the outer expression for the engine; only the cell is filled in
  // here, giving ${table['B10']}.
  project.addWidget(new TextData(), { expressionInput: `Found: \${table['${CELL}']}` });
  projectInfo.setName(name);
  const originalProjectId = projectInfo.getModelUuidAsSaved();
  const save = async (publish: boolean) => {
    const nodesToSave = await project.save({
      thumbnail: { blob: new Blob([name]) },
      publish,
      subset: publish,
    });
    // Points the saved table at the URL under test in place of a file of the project's own.
    for (const node of nodesToSave.nodes.filter(({ category }) => category === "dataset")) {
      node.binaryDependencies = [];
      Object.assign(node.data, { binaryUrls: [tableUrl(originalProjectId)] });
    }
    const projectId = nodesToSave.rootNodes[0];
    return api.saveProject({ projectId, originalProjectId, folderId: folder.id, nodesToSave });
  };
  // The draft is saved first; the result of the second save is then entered as the published
  // version.
  await save(false);
  await api.putProps(originalProjectId, { published: [await save(true)] });

  const form = new FormData();
  // The same project id and hash as in Honest's URL, which is how that project finds the table.
  form.append("filePath", `${originalProjectId}/${hash}`);
  form.append("upload", new Blob([TABLE]));
  const uploaded = await fetch(`${SITE}/api/qelt-static/v2/ar/upload`, { method: "POST", body: form });
  expect(uploaded.status).toBe(200);
}

it.each(["desktop", "ios", "android"] as const)(
  "lets a project read its own files, and no page of its viewer's, on %s",
  async (system) => {
    const phone = system === "desktop" ? null : new FakePhone(system);
    const app = phone ? await PhoneApp.start(phone, env) : await env.startApp();
    const { page } = app;
    const button = (name: string) => page.getByRole("button", { name, exact: true });
    await signIn(page, "ada");
    if (phone) await page.getByRole("link", { name: "Browse" }).click();
    await button(workspace.name).click();
    await button(folder.name).click();

    // Looks only inside a scene that already shows, so reading the text waits for the project to
    // load.
    const found = page.locator("[data-scene-shown=true]").getByText("Found:");
    await button("Honest").click();
    expect(await found.textContent()).toContain("from a file for members");
    await button("Go back").click();
    await button("Curious").click();
    expect(await found.textContent()).not.toContain("ada@orbiden.example");
    await button("Go back").click();
    await button("Forged").click();
    await page.getByText("one of its files was replaced").waitFor();
    await button("Go back").click();

    const card = page.getByRole("listitem").filter({ hasText: "Forged" });
    await card.getByRole("button", { name: "Download project" }).click();
    await expect.poll(() => app.errors.join()).toContain("download failed");
    app.errors.length = 0;
    const archives = phone ? [...phone.files.keys()].filter((path) => path.endsWith(".qelt3")) : env.archives;
    // A refused download must leave neither an archive nor an entry in the registry.
    expect([archives, env.registry]).toEqual([[], []]);
    if (app instanceof PhoneApp) await app.close();
  },
);
