/*
 * Runs the preview's uploads, popups, sharing, renaming and controls in a real browser, mostly
 * with `fetch` stubbed and the viewer replaced by a fake or a `TestApp`. `mount` renders and
 * cleans up, `fakePlatform` answers queries and records mutations, and `onImported` steps in
 * between import and save. The app store and the project store belong to their modules, so what
 * one test leaves in them reaches the next; that is why many tests end by resetting the state they
 * changed.
 */
import { createRoot } from "react-dom/client";
import { expect, it, onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Signal } from "../core/signal";
import { ImportManager } from "../import/importManager";
import { GeometryUV1Data } from "../library/collections/geometryUV1Data";
import { SceneLibrary } from "../library/sceneLibrary";
import type { ProjectLoader } from "../loading/projectLoader";
import { MaterialPBR } from "../materials/materialPbr";
import { PrimitiveBox } from "../objects/primitives/primitiveBox";
import { TestObject } from "../scene/testing/testObjects";
import type { App } from "../viewer/app";
import { TestApp } from "../viewer/testing/testApp";
import { isWorking, setPopupOpen, setSavingStatus, useAppStore } from "./appStore";
import { DropdownMenu } from "./header/DropdownMenu";
import { HeaderProvider } from "./header/HeaderProvider";
import { ButtonEnumType, Button as KitButton } from "./kit/Button";
import { Dropdown } from "./kit/Dropdown";
import { Input } from "./kit/Input";
import { IconEnumName } from "./kit/iconNames";
import { Modal } from "./kit/Modal";
import { QeltThemeProvider } from "./kit/QeltThemeProvider";
import { BorderRadius, BorderRadiusValues, colors, FontFamily, ModalPaddingValues } from "./kit/theme";
import { PreviewApp } from "./PreviewApp";
import { PopupProvider } from "./popups/PopupProvider";
import { uploadFiles } from "./popups/uploadFiles";
import { type PreviewEvent, previewSignal } from "./previewSignal";
import { projectApi } from "./projectApi";
import { initializeProject, type PreviewProjectMessage, watchPublished } from "./projectSetup";
import { setProjectName, useProjectStore } from "./projectStore";
import { refreshSharing, updateProjectName, updateProjectView } from "./projectUpdates";
import { saveScene } from "./saveScene";
import { Checkbox } from "./theme/Checkbox";
import { Button } from "./theme/controls";
import { DashboardVuzThemeProvider } from "./theme/DashboardVuzThemeProvider";

/**
 * The two ids differ in their first digit alone. `fakePlatform` tells the projects apart by
 * looking for B in the text of a query.
 */
const A = "123e4567-e89b-42d3-a456-426614174000";
const B = "223e4567-e89b-42d3-a456-426614174000";
const member = { user: { uuid: A }, workspace: { uuid: A } };

/**
 * Rendering is not finished when this returns, so tests have to wait for elements. The cleanup
 * also runs after a failed test, and unmounting ends the effects, such as the window listeners for
 * drops, that would otherwise react in later tests.
 */
function mount(element: React.ReactNode): void {
  const container = document.body.appendChild(document.createElement("div"));
  const root = createRoot(container);
  root.render(element);
  onTestFinished(() => {
    root.unmount();
    container.remove();
  });
}

/**
 * Has a library and nothing else. A test that gets as far as an import must supply
 * `loadExternalProject` and a renderer itself.
 */
const createFakeApp = () => ({ library: new SceneLibrary() }) as unknown as App;

/** Returns the mutations sent. Project A is public, and B private, unless `restricted` names others. */
function fakePlatform(permission: string, restricted = new Set([B]), published: string[] = []): string[] {
  // `restricted` and `published` are read anew for each request, so a test can change them later
  // to play another user who edits the project meanwhile.
  const mutations: string[] = [];
  vi.stubGlobal("fetch", async (_: string, { body }: RequestInit) => {
    const { query } = JSON.parse(String(body));
    if (query.startsWith("mutation")) mutations.push(query);
    // A query that names neither project is answered as if it were for A.
    const id = query.includes(B) ? B : A;
    // Mutations are recorded but not applied: the answer to an update shows the project as the
    // arguments describe it.
    const project = {
      id,
      name: "Stool",
      published,
      view: { restricted: restricted.has(id), ar: { language: "de" } },
    };
    return Response.json({
      data: { project, updateProject: project, user: { workspaces: { items: [{ permission }] } } },
    });
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  return mutations;
}

it("emits its start events in order, and offers no sharing to the older managing role", async () => {
  fakePlatform("manage");
  // The address is put back afterwards, so that a change made to it here doesn't reach the next
  // test.
  const { href } = location;
  onTestFinished(() => history.replaceState(null, "", href));
  const [sigInput, sigOutput] = [new Signal<PreviewProjectMessage>(), new Signal<PreviewEvent>()];
  const actions: string[] = [];
  sigOutput.connect(({ action }) => {
    actions.push(action);
    // The host answers from within the event itself, so the module has to accept input by the time
    // it reports its mount.
    if (action === "moduleDidMount") sigInput.emit({ projectId: A, ...member });
  });
  mount(
    <PreviewApp
      app={createFakeApp()}
      params={{ mode: "preview" }}
      sigInput={sigInput}
      sigOutput={sigOutput}
    />,
  );
  // Compares the whole list, so an additional or repeated event fails the test as well.
  await expect.poll(() => actions).toEqual(["moduleDidMount", "arEnabled", "initialized"]);
  expect(useProjectStore.getState().projectUrl).toMatch(/\/p\/0YQJpYwUy3rd7jMxOt7hQG$/);
  await page.getByRole("button", { name: "Project name" }).click();
  await expect
    .poll(() =>
      page
        .getByRole("menuitem")
        .elements()
        .map((item) => item.textContent),
    )
    .toEqual(["Full screen (new tab)"]);
  // The right is missing in the update itself too, not just in the menu.
  expect(await updateProjectView({ restricted: false })).toMatchObject({ success: false });
});

it("keeps the keyboard focus through a rename and a change of access, and recovers from an early drop", async () => {
  const mutations = fakePlatform("owner");
  const { href } = location;
  onTestFinished(() => history.replaceState(null, "", href));
  const app = createFakeApp();
  // The second argument replaces the state instead of merging into it, which also drops keys that
  // an earlier test has added.
  useAppStore.setState(useAppStore.getInitialState(), true);
  mount(<PreviewApp app={app} params={{}} sigInput={new Signal()} sigOutput={new Signal()} />);
  // An upload without an app in the store returns silently, so the early drop has to wait for
  // this.
  await expect.poll(() => useAppStore.getState().app).toBe(app);
  // The app is known by now but the user and workspace aren't, which leads to the error without a
  // Close button.
  await uploadFiles([new File([], "early.glb")]);
  await expect.element(page.getByText("Missing user or workspace")).toBeVisible();
  await initializeProject({ projectId: A, initialProjectName: "Chair", ...member });

  await page.getByRole("button", { name: "Chair" }).click();
  await page.getByRole("menuitem", { name: "Rename" }).click();
  await userEvent.keyboard("Stool{Enter}");
  await expect.element(page.getByRole("button", { name: "Stool" })).toHaveFocus();
  expect(page.getByRole("menu").query()).toBeNull();

  setPopupOpen("share");
  await expect.element(page.getByRole("button", { name: /Copy project link|Done/ })).toHaveFocus();
  const access = page.getByRole("combobox");
  access.element().focus();
  setSavingStatus("SHARE_IN_PROGRESS");
  await expect.element(access).toHaveAttribute("aria-disabled", "true");
  // The list is marked by `aria-disabled` and keeps its focus, so a change event can still arrive.
  // It is sent by hand here to show that the handler ignores it while sharing is in progress.
  access.element().dispatchEvent(new Event("change", { bubbles: true }));
  await expect.element(access).toHaveFocus();
  // The one mutation is the rename from before.
  expect(mutations).toHaveLength(1);
  setSavingStatus("INITIAL");
  // One popup replaces another here, and the focus has to move on to the new one.
  setPopupOpen("error");
  await expect.element(page.getByRole("button", { name: "Close" })).toHaveFocus();
  setPopupOpen(null);
});

it("says what is wrong with a file that can't be read, and keeps that on the screen", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Collects the popup data at each change of the store, so the last entry is what the user sees
  // in the end.
  const popups: unknown[] = [];
  onTestFinished(useAppStore.subscribe(({ popupData }) => popups.push(popupData)));
  const library = new SceneLibrary();
  // The real import manager runs here, so the messages below come from actual parsing.
  const manager = new ImportManager({} as ProjectLoader, library);
  const app = {
    library,
    renderer: { requestRender() {} },
    loadExternalProject: ({ files }: { files: File[] }) => manager.import(files),
  } as unknown as App;
  useAppStore.setState({ app, ...member } as never);
  // The model refers to a buffer and an image that are not among the files. Both have to appear in
  // one message, with the line break of the markup turned into a newline.
  const scattered = { asset: { version: "2.0" }, buffers: [{ uri: "a.bin" }], images: [{ uri: "wood.png" }] };
  await uploadFiles([new File([JSON.stringify(scattered)], "chair.gltf")]);
  expect(popups.at(-1)).toMatchObject({
    title: "Import the model together with its files",
    message: "Importer could not find following files:\na.bin \nwood.png",
  });
  // The word "zero" in the first vertex can't be read as a number and becomes NaN, which the
  // importer reports with the other two coordinates.
  await uploadFiles([new File(["v 0 zero 0\nv 1 0 0\nv 0 1 0\nf 1 2 3"], "chair.obj")]);
  expect(popups.at(-1)).toEqual({
    title: "Error importing files",
    message: "Invalid coordinates of a vertex: ( 0, NaN, 0 )",
  });
  // The picture comes first on purpose: the upload has to find the model behind it and report what
  // is wrong with that.
  const files = [new File([], "Wood.jpg"), new File(["not a model"], "chair.glb")];
  await uploadFiles(files);
  expect(popups.at(-1)).toEqual({ title: "Error importing files", message: "Not a real .glb file." });
  // After an unexpected failure the dialog about unsupported files takes over in 1000 ms. Waiting
  // 1100 ms shows that an error with a known cause is not replaced like that.
  await new Promise((resolve) => setTimeout(resolve, 1100));
  expect(useAppStore.getState().popupOpen).toBe("error");

  // In this mode, closing the error leads back to the upload popup, whose link is clicked below.
  useAppStore.setState({ mode: "upload" });
  mount(<PopupProvider />);
  await page.getByRole("button", { name: "Close" }).click();
  // Stands in for the native file dialog, which a test can't operate: it puts a file into the
  // input and reports the change. An input outside the document gets no files, so the test also
  // requires the picker to attach it first.
  const picker = vi.spyOn(HTMLInputElement.prototype, "click").mockImplementation(function (
    this: HTMLInputElement,
  ) {
    if (!this.isConnected) return; // as on iOS
    const choice = new DataTransfer();
    choice.items.add(files[1]);
    this.files = choice.files;
    this.dispatchEvent(new Event("change"));
  });
  await page.getByText("Select click to browse").click();
  await expect.element(page.getByText("Not a real .glb file.")).toBeVisible();
  picker.mockRestore();
  useAppStore.setState(useAppStore.getInitialState(), true);
});

// The store starts with `isUploaded` set, a state in which drops are refused. Mounting the app in
// upload mode has to clear it.
it("takes drops again once the host asks for another upload", async () => {
  const drop = () => {
    const dataTransfer = new DataTransfer();
    // Neither a model format nor a zip, so the upload stops at the dialog before it would need
    // more than the fake app has.
    dataTransfer.items.add(new File([], "chair.blend"));
    window.dispatchEvent(new DragEvent("drop", { dataTransfer, cancelable: true }));
  };
  useAppStore.setState({ ...useAppStore.getInitialState(), ...member, isUploaded: true }, true);
  mount(
    <PreviewApp
      app={createFakeApp()}
      params={{ mode: "upload" }}
      sigInput={new Signal()}
      sigOutput={new Signal()}
    />,
  );
  // A drop before this point could still be refused, so the test waits until the upload popup is
  // open.
  await expect.poll(() => useAppStore.getState().popupOpen).toBe("upload");
  drop();
  await expect.element(page.getByText("Try this file in Kavrel")).toBeVisible();
  useAppStore.setState(useAppStore.getInitialState(), true);
});

// Fails halfway through an import, after an object, a material and a UV record that refers to both
// have been added. The upload compares each collection with its former entries and removes the new
// ones.
it("takes everything that a failed upload has imported out of the scene again", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const library = new SceneLibrary();
  const app = {
    library,
    renderer: { requestRender() {} },
    async loadExternalProject() {
      const [chair, paint] = [new TestObject("Chair"), new MaterialPBR()];
      library.add(chair);
      library.materials.add(paint);
      library.uv1Library.add(new GeometryUV1Data(paint, chair, "", null));
      throw new Error("Aborted");
    },
  } as unknown as App;
  useAppStore.setState({ app, ...member } as never);
  await uploadFiles([new File([], "chair.glb")]);
  expect([library, library.materials, library.uv1Library].map((part) => part.getAll())).toEqual([[], [], []]);
  // An unexpected failure also starts a timer of one second that opens another dialog if its popup
  // is still there. Replacing the popup data here keeps that dialog out of the next test.
  useAppStore.setState(useAppStore.getInitialState(), true);
});

/** Calls back when a file has been imported and isn't saved yet. */
function onImported(callback: () => void): void {
  // The event comes after the name and the id have been set and before the save begins, so the
  // callback sees the values that the save is about to use.
  const listen = ({ action }: PreviewEvent) => void (action === "fileImported" && callback());
  previewSignal.connect(listen);
  onTestFinished(() => void previewSignal.disconnect(listen));
}

// In the first case the zip comes before the model, but a real model format wins over it: the name
// is "chair", not "textures". In the second the zip is the best candidate left.
it.each([
  ["chair", ["Wood.jpg", "textures.zip", "chair.obj"]],
  ["stool", ["Wood.jpg", "stool.zip"]],
])("names a project after its model: %s", async (name, fileNames) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const library = new SceneLibrary();
  // Adds an object because the upload takes an unchanged object count for files without a model
  // and would fail before the event.
  const loadExternalProject = async () => library.insert(new TestObject());
  const app = { library, renderer: { requestRender() {} }, loadExternalProject } as unknown as App;
  useAppStore.setState({ app, ...member } as never);
  const names: string[] = [];
  // The name has to be read at this moment, since a failed save puts the former one back.
  onImported(() => names.push(library.projectInfo.getName()));
  await uploadFiles(fileNames.map((fileName) => new File([], fileName)));
  expect(names).toEqual([name]);
  setPopupOpen(null);
});

it("repeats a failed upload as the same project, but not in another folder nor as the one shown before", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const library = new SceneLibrary();
  const loadExternalProject = async () => library.insert(new TestObject());
  const app = { library, renderer: { requestRender() {} }, loadExternalProject } as unknown as App;
  const { projectInfo } = library;
  const ids = [projectInfo.setName("Table").getModelUuidAsSaved()];
  onImported(() => ids.push(projectInfo.getModelUuidAsSaved()));
  // These uploads fail after the import. The second goes into the same folder as the first and has
  // to reuse its id, while the third changes the folder and needs a new one.
  for (const folderId of [A, A, B]) {
    useAppStore.setState({ app, ...member, folderId } as never);
    await uploadFiles([new File([], "chair.glb")]);
    // After each failure the scene has to carry the name and id of the project that was shown
    // before.
    expect([projectInfo.getName(), projectInfo.getModelUuidAsSaved()]).toEqual(["Table", ids[0]]);
  }
  // Each id is replaced by the position where it first occurs. Position 0 is the project shown
  // before, both uploads into A share the id at 1, and the upload into B has its own at 3.
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 1, 1, 3]);
  useAppStore.setState(useAppStore.getInitialState(), true);
});

it("waits with a new name until a model that was dropped on the project is saved as a new one", async () => {
  const { app } = new TestApp();
  await app.loadProject();
  fakePlatform("owner");
  await initializeProject({ projectId: A, initialProjectName: "Table", ...member });
  useAppStore.setState({ app, folderId: A });
  // Does nothing until the mocked save has begun and put its own resolver here, so the test waits
  // for that call before using it.
  let finishSaving = () => {};
  const save = vi.spyOn(projectApi, "saveProject").mockImplementation(async () => {
    await new Promise<void>((resolve) => (finishSaving = resolve));
    return B;
  });
  const rename = vi
    .spyOn(projectApi, "renameProject")
    .mockImplementation(async (_, name) => ({ name }) as never);
  onTestFinished(() => {
    save.mockRestore();
    rename.mockRestore();
  });

  const upload = uploadFiles([new File(["v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3"], "chair.obj")]);
  await expect.poll(() => save.mock.calls).toHaveLength(1);
  const naming = updateProjectName("Table with chair");
  // Lets pending tasks run, so that a rename that didn't wait for the save would have been called
  // by now.
  await new Promise((resolve) => setTimeout(resolve));
  expect(isWorking(useAppStore.getState())).toBe(true);
  expect(rename).not.toHaveBeenCalled();
  finishSaving();
  await Promise.all([upload, naming]);
  // The rename goes to B, the id that the save returned, and not to A, which was shown when the
  // user typed the name.
  expect(rename.mock.calls).toEqual([[B, "Table with chair"]]);
  useAppStore.setState(useAppStore.getInitialState(), true);
});

// The mocked save is where everything overlaps: while it runs, the user renames project A and the
// host switches to B. The remaining steps must still go to A, and the state of B must stay as it
// was loaded.
it("leaves the project that the host switches to alone while the former one is shared and renamed", async () => {
  const { app } = new TestApp();
  await app.loadProject();
  const mutations = fakePlatform("owner");
  await initializeProject({ projectId: A, initialProjectName: "Table", ...member });
  useAppStore.setState({ app, folderId: A });
  useProjectStore.setState({ isPublished: false });
  let naming: Promise<void> | undefined;
  const save = vi.spyOn(projectApi, "saveProject").mockImplementation(async () => {
    // Kept and awaited later. A rename waits for the running save, so awaiting it in here would
    // block both for good.
    naming = updateProjectName("Stool");
    await initializeProject({ projectId: B, initialProjectName: "Lamp", ...member });
    return "323e4567-e89b-42d3-a456-426614174000";
  });
  onTestFinished(() => save.mockRestore());
  await saveScene({ isSubset: true });
  await naming;
  // Checking the count first keeps the loop below from passing with nothing to check.
  expect(mutations).toHaveLength(3);
  for (const mutation of mutations) expect(mutation).toContain(A);
  expect(mutations.at(-1)).toContain("Stool");
  expect(useProjectStore.getState()).toMatchObject({ projectId: B, projectName: "Lamp", isPublished: false });
  useAppStore.setState(useAppStore.getInitialState(), true);
});

// The field opens with "Table", and the name becomes "Chair" behind it. Leaving the field
// untouched must not send the old text as if it were a new name.
it("keeps the new name of a project when the field with the former one is left unchanged", async () => {
  const mutations = fakePlatform("owner");
  await initializeProject({ projectId: A, initialProjectName: "Table", ...member });
  mount(<HeaderProvider />);
  await page.getByRole("button", { name: "Table" }).click();
  await page.getByRole("menuitem", { name: "Rename" }).click();
  // Once the field has the focus it holds the former name, so the change below comes too late to
  // reach it.
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  setProjectName("Chair"); // as at the end of an upload
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("button", { name: "Chair" })).toBeVisible();
  // A rename that had been started would be recorded by the time the work is over, which makes the
  // empty list below meaningful.
  await expect.poll(() => isWorking(useAppStore.getState())).toBe(false);
  expect(mutations).toEqual([]);
});

it("lets the files that a model refers to be picked with it", async () => {
  // Rejects at once, as the test needs no more than the list of files that arrives here.
  const loadExternalProject = vi.fn().mockRejectedValue(new Error("Aborted"));
  vi.spyOn(console, "error").mockImplementation(() => {});
  const app = { library: new SceneLibrary(), renderer: { requestRender() {} }, loadExternalProject };
  useAppStore.setState({ app, ...member, isLoading: false, popupOpen: "upload" } as never);
  mount(<PopupProvider />);
  const names = ["chair.gltf", "chair.bin", "chair.mtl", "Wood.png"];
  const picker = vi.spyOn(HTMLInputElement.prototype, "click").mockImplementation(function (
    this: HTMLInputElement,
  ) {
    const choice = new DataTransfer();
    // Filters as a file dialog does, by the `accept` list of the input. An extension missing from
    // that list would make its file disappear from the result.
    for (const name of names)
      if (this.accept.split(",").some((extension) => name.endsWith(extension)))
        choice.items.add(new File([], name));
    this.files = choice.files;
    this.dispatchEvent(new Event("change"));
  });
  await page.getByText("Select click to browse").click();
  await expect.poll(() => loadExternalProject.mock.calls.length).toBe(1);
  // The model is moved to the front and the others keep their order; as it is already first, the
  // list stays the same.
  expect(loadExternalProject.mock.calls[0][0].files.map(({ name }: File) => name)).toEqual(names);
  picker.mockRestore();
  useAppStore.setState(useAppStore.getInitialState(), true);
});

// The columns are the role, the project and the access that the dialog should preselect. A is
// public and B private by the defaults of `fakePlatform`, and the role makes no difference between
// the first two rows.
it.each([
  ["edit_2024", A, "public"],
  ["owner", A, "public"],
  ["owner", B, "private"],
])("says before the first share who will have access: %s of %s", async (role, projectId, access) => {
  fakePlatform(role);
  await initializeProject({ projectId, ...member });
  useProjectStore.setState({ isPublished: false });
  mount(<PopupProvider />);
  setPopupOpen("share");
  await expect.element(page.getByRole("combobox")).toHaveValue(access);
  setPopupOpen(null);
  // Resetting the app store would not touch this flag, so it is set back here for the tests that
  // follow.
  useProjectStore.setState({ isPublished: true });
});

it("offers to share a project for as long as its record knows of no published copy", async () => {
  fakePlatform("owner");
  const app = createFakeApp();
  useAppStore.setState(useAppStore.getInitialState(), true);
  mount(<PreviewApp app={app} params={{}} sigInput={new Signal()} sigOutput={new Signal()} />);
  await expect.poll(() => useAppStore.getState().app).toBe(app);
  // Passes no project id, so the state of sharing has to come from the record in the app's
  // library.
  await initializeProject(member);
  setPopupOpen("share");
  await expect.element(page.getByRole("button", { name: "Share project" })).toBeVisible();
  // Changes the record behind the open dialog, which has to notice that without being opened
  // again.
  app.library.projectInfo.addPublished(B);
  await expect.element(page.getByRole("button", { name: "Copy project link" })).toBeVisible();
  setPopupOpen(null);
});

it("changes one setting of the shown project's view, even while it holds the view of another", async () => {
  const mutations = fakePlatform("owner");
  await initializeProject({ projectId: A, ...member });
  // Not awaited, so the update below starts while the store may still hold the view of A.
  const switching = initializeProject({ projectId: B, ...member });
  await updateProjectView({ ar: { enabled: true } });
  await switching;
  // Both values tell whose view was used: B is restricted and A is not, so `restricted: false`
  // would mean that the view of A had been written to B. The language is kept although the update
  // names just `enabled`.
  expect(mutations).toEqual([expect.stringMatching(/enabled: true, language: "de".*restricted: true/)]);
});

it("shows who has access to what somebody else has shared by now, and keeps what they have changed", async () => {
  // Starts empty, so both projects are public until the test adds one. The platform knows a
  // published copy from the beginning, while the store is told that there is none.
  const restricted = new Set<string>();
  const mutations = fakePlatform("owner", restricted, [B]);
  await initializeProject({ projectId: A, ...member });
  useProjectStore.setState({ isPublished: false });
  restricted.add(A);
  mount(<PopupProvider />);
  setPopupOpen("share");
  await expect.element(page.getByRole("combobox")).toHaveValue("private");
  await expect.element(page.getByRole("button", { name: "Copy project link" })).toBeVisible();
  // Somebody makes the project public again while the dialog still shows it as private. The update
  // has to build on the current view, so it sends `restricted: false` and not the value on the
  // screen.
  restricted.clear();
  await updateProjectView({ ar: { enabled: true } });
  expect(mutations).toEqual([expect.stringContaining("restricted: false")]);
  setPopupOpen(null);
});

it("publishes nothing when somebody else has shared the project since the dialog was opened", async () => {
  const published: string[] = [];
  const mutations = fakePlatform("owner", undefined, published);
  await initializeProject({ projectId: A, ...member });
  useProjectStore.setState({ isPublished: false });
  mount(<PopupProvider />);
  setPopupOpen("share");
  // A trial click waits until the button can be clicked but doesn't click it. The dialog has thus
  // settled on "not shared" before the copy of the other user appears.
  await page.getByRole("button", { name: "Share project" }).click({ trial: true });
  published.push(B);
  await page.getByRole("button", { name: "Share project" }).click();
  await expect.element(page.getByRole("button", { name: "Copy project link" })).toBeVisible();
  // The click found the published copy and merely showed its link.
  expect(mutations).toEqual([]);
  setPopupOpen(null);
});

it("keeps the snapshot that somebody else publishes while the user shares the project", async () => {
  const { app } = new TestApp();
  await app.loadProject();
  const published: string[] = [];
  const mutations = fakePlatform("owner", undefined, published);
  await initializeProject({ projectId: A, ...member });
  useAppStore.setState({ app, folderId: A });
  const snapshot = "323e4567-e89b-42d3-a456-426614174000";
  const save = vi.spyOn(projectApi, "saveProject").mockImplementation(async () => {
    // The other user publishes during the save, after any earlier look at the project, so the list
    // has to be read again before it is written.
    published.push(B);
    return snapshot;
  });
  onTestFinished(() => save.mockRestore());
  await saveScene({ isSubset: true });
  // The new snapshot goes first and the one from the other user is kept behind it.
  expect(mutations.at(-1)).toContain(`published: ["${snapshot}", "${B}"]`);
  expect(app.library.projectInfo.getPublished()).toEqual([snapshot, B]);
  expect(app.parameters.published).toBe(snapshot); // which names the AR files of its configurations
  useAppStore.setState(useAppStore.getInitialState(), true);
});

it("still offers to share a project after a failure, and a new one that replaces a shared one", async () => {
  const { app } = new TestApp();
  await app.loadProject();
  // `watchPublished` returns the function that ends the watching, which serves as the cleanup.
  onTestFinished(watchPublished(app));
  const published: string[] = [];
  const mutations = fakePlatform("owner", undefined, published);
  await initializeProject({ projectId: A, ...member });
  useAppStore.setState({ app, folderId: A });
  app.library.projectInfo.setPublished([]);
  const save = vi.spyOn(projectApi, "saveProject").mockImplementation(async () => {
    await refreshSharing(); // as when the dialog opens
    return B;
  });
  const { get1Link } = projectApi;
  const getView = vi.spyOn(projectApi, "get1Link").mockImplementation(async (id) => {
    // Lets the first two mutations through and fails afterwards, so that sharing breaks off
    // partway.
    if (mutations.length === 2) throw new Error("offline");
    // The original method was taken off its object above, so it needs `call` to get its `this`
    // back.
    return get1Link.call(projectApi, id);
  });
  onTestFinished(() => {
    save.mockRestore();
    getView.mockRestore();
  });
  await expect(saveScene({ isSubset: true })).rejects.toThrow("offline");
  expect(useProjectStore.getState()).toMatchObject({ projectId: A, isPublished: false });

  getView.mockRestore();
  // The platform now reports a published copy, but the save without `isSubset` creates project B,
  // which nobody has shared yet. It must not inherit the state of A.
  published.push(A);
  await saveScene();
  expect(useProjectStore.getState()).toMatchObject({ projectId: B, isPublished: false });
  useAppStore.setState(useAppStore.getInitialState(), true);
});

// Hides the box at two different moments of sharing. A change during the save comes after the
// scene was collected, so the link shows the earlier configuration; a change during the collection
// leaves it open which one was caught.
it("knows which configuration the link shows, whatever the user chooses while it is shared", async () => {
  const { app } = new TestApp();
  await app.loadProject();
  const box = new PrimitiveBox();
  app.library.add(box);
  fakePlatform("owner");
  await initializeProject({ projectId: A, ...member });
  useAppStore.setState({ app, folderId: A });
  let shared: string | undefined;
  const save = vi.spyOn(projectApi, "saveProject").mockImplementation(async () => {
    shared = app.library.getConfigurationIdentifier();
    box.setVisible(false);
    return B;
  });
  onTestFinished(() => save.mockRestore());
  await saveScene({ isSubset: true });
  expect(app.linkedConfiguration).toBe(shared);
  // Confirms that hiding the box does change the identifier; otherwise the line above would prove
  // nothing.
  expect(app.library.getConfigurationIdentifier()).not.toBe(shared);

  // Wraps the method of this one app. The box changes after the payload is complete but before the
  // caller receives it.
  const { getNodesToSave } = app;
  app.getNodesToSave = async (request) => {
    const payload = await getNodesToSave.call(app, request);
    box.setVisible(true);
    return payload;
  };
  await saveScene({ isSubset: true });
  expect(app.linkedConfiguration).toBeNull(); // the snapshot may hold either
  useAppStore.setState(useAppStore.getInitialState(), true);
});

it("says that the session has ended when a change of the project fails for that", async () => {
  fakePlatform("owner");
  await initializeProject({ projectId: A, initialProjectName: "Chair", ...member });
  const errors = [{ message: "No", extensions: { code: "UNAUTHENTICATED" } }];
  // Replaces the stub of `fakePlatform` once the project is loaded. The errors come in the body of
  // a response with status 200, so the status alone doesn't reveal them.
  vi.stubGlobal("fetch", async () => Response.json({ errors }));
  vi.spyOn(console, "error").mockImplementation(() => {});
  const message = expect.stringContaining("Your session has expired.");
  // The view update returns its failure to the caller, whereas the rename below reports it in a
  // popup; both have to give the same reason.
  expect(await updateProjectView({ restricted: true })).toEqual({ success: false, message });
  await updateProjectName("Stool");
  expect(useAppStore.getState().popupData).toMatchObject({ message });
  setPopupOpen(null);
});

it("shows the share dialog without the error that it showed last time", async () => {
  fakePlatform("owner");
  await initializeProject({ projectId: A, ...member });
  useProjectStore.setState({ isPublished: true });
  mount(<PopupProvider />);
  setPopupOpen("share");
  // Set after the project has loaded, so that the change of access is what fails.
  vi.stubGlobal("fetch", () => Promise.reject(new Error("offline")));
  vi.spyOn(console, "error").mockImplementation(() => {});
  await page.getByRole("combobox").selectOptions("private");
  await expect.element(page.getByRole("alert")).toBeVisible();
  await page.getByRole("button", { name: "Close" }).click();
  setPopupOpen("share");
  // Waits for the dialog first, since an alert would also be missing before anything is drawn.
  await expect.element(page.getByRole("dialog")).toBeVisible();
  expect(page.getByRole("alert").query()).toBeNull();
  setPopupOpen(null);
});

it("closes only the submenu of a chosen entry, and a modal on Escape", async () => {
  const calls: unknown[] = [];
  const childrenMenu = [{ title: "GLB", onClick: () => calls.push("GLB") }];
  mount(
    <QeltThemeProvider>
      <Modal show handleToggle={(show) => calls.push(show)}>
        <Dropdown menu={[{ title: "Export", childrenMenu, onClick: () => calls.push("Export") }]} />
      </Modal>
    </QeltThemeProvider>,
  );
  await page.getByRole("button", { name: "More" }).click();
  await page.getByText("Export").hover();
  await page.getByText("GLB", { exact: true }).click();
  await expect.element(page.getByText("Export")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  // The click on "GLB" also reaches the entry "Export" that contains it, hence the two calls. A
  // single `false` shows that the presses inside the box did not count as presses beside it.
  expect(calls).toEqual(["GLB", "Export", false]);
});

it("submits a form only through the kit's submit button, and shows the hint of an invalid field", async () => {
  // Prevents the default action, as a real submission would navigate away from the test page.
  const onSubmit = vi.fn((event) => event.preventDefault());
  mount(
    <QeltThemeProvider>
      <form onSubmit={onSubmit} style={{ fontFamily: FontFamily.DEFAULT, padding: ModalPaddingValues.sm }}>
        <Input isValid={false} errorHint="Too short" />
        <KitButton>back</KitButton>
        <KitButton type={ButtonEnumType.SUBMIT}>send</KitButton>
      </form>
    </QeltThemeProvider>,
  );
  await expect.element(page.getByText("Too short")).toHaveStyle({ color: colors.c_warning });
  await expect
    .element(page.getByText("back", { exact: true }))
    .toHaveStyle({ borderRadius: `${BorderRadiusValues[BorderRadius.xs]}px` });
  // Clicks both buttons, but expects one submission. HTML makes a button without a type a submit
  // button, so the kit has to set another type for "back".
  for (const label of ["back", "send"]) await page.getByText(label, { exact: true }).click();
  expect(onSubmit).toHaveBeenCalledOnce();
});

it("draws the dividers and the selection of a menu, and reports a close only without a choice", async () => {
  const [onClick, onClose] = [vi.fn(), vi.fn()];
  // The hidden entry still asks for a divider, which has to be drawn without the entry itself.
  const items = [
    { label: "Hidden", visible: false, divider: true, onClick },
    { label: "Chosen", visible: true, selected: true, onClick },
  ];
  mount(
    <DashboardVuzThemeProvider>
      <Button popoverTarget="menu">Open</Button>
      <DropdownMenu id="menu" items={items} onClose={onClose} />
    </DashboardVuzThemeProvider>,
  );
  const [opener, item] = [page.getByText("Open", { exact: true }), page.getByRole("menuitem")];
  await opener.click();
  await expect.element(page.getByRole("separator")).toBeVisible();
  await expect.element(item).toHaveAttribute("aria-current", "true");
  // Choosing an entry closes the menu without `onClose`. The menu is then opened again and left
  // with Escape, which has to report the one close.
  await item.click();
  await opener.click();
  await expect.element(item).toHaveFocus();
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => onClose).toHaveBeenCalledOnce();
  expect(onClick).toHaveBeenCalledOnce();
});

// The backgrounds are listed in the order of the buttons below: secondary, disabled secondary,
// inherit and contained-dark. The last is the same on both pages.
it.each([
  ["light", ["rgb(243, 244, 246)", "rgb(229, 231, 235)", "rgb(17, 24, 39)", "rgb(31, 41, 55)"]],
  ["dark", ["rgb(55, 65, 81)", "rgb(75, 85, 99)", "rgb(243, 244, 246)", "rgb(31, 41, 55)"]],
])("styles the controls on a %s page", async (mode, backgrounds) => {
  document.documentElement.style.colorScheme = mode;
  onTestFinished(() => void document.documentElement.style.removeProperty("color-scheme"));
  mount(
    <DashboardVuzThemeProvider>
      <div className="py-10" data-testid="row">
        <Button color="secondary" />
        <Button color="secondary" disabled />
        <Button color="inherit" />
        <Button variant="contained-dark" />
        <Checkbox checked={false} indeterminate readOnly />
      </div>
    </DashboardVuzThemeProvider>,
  );
  await expect.element(page.getByRole("checkbox")).toBePartiallyChecked();
  // The class `py-10` means 80 pixels here, so a step is 8 pixels wide.
  await expect.element(page.getByTestId("row")).toHaveStyle({ paddingBottom: "80px" });
  await page.getByRole("checkbox").hover(); // off the buttons
  const styles = page
    .getByRole("button")
    .elements()
    .map((button) => getComputedStyle(button));
  // Computed styles are live, so each poll reads the current colors, and a transition has time to
  // end.
  await expect.poll(() => styles.map((style) => style.backgroundColor)).toEqual(backgrounds);
});

it("has a drawing for every icon", async () => {
  const sprite = await (await fetch("/zintara/assets/images/icons.svg")).text();
  // Compares the complete lists in order, so a symbol without a name fails the test just as a name
  // without a symbol does.
  expect([...sprite.matchAll(/<symbol id="([^"]+)"/g)].map(([, id]) => id)).toEqual(
    Object.values(IconEnumName),
  );
});
