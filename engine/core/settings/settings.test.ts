/*
 * Checks that settings and project data survive copying, inheriting and resetting, and that
 * listeners hear the changes they should and no others. Where emissions matter, a mock listener is
 * connected to the signal, and the expected call counts are running totals within that test. The
 * context is the exception to building fresh objects: its state outlives a test, so that test
 * loads the module anew.
 */
import { expect, it, vi } from "vitest";
import { FontSettings } from "./fontSettings";
import { PreviewControlsSettings } from "./previewControlsSettings";
import { QELT_ENV } from "./projectDefaults";
import { ProjectInfo, type ProjectScene } from "./projectInfo";

it("inherits omitted values from the previous context", async () => {
  vi.resetModules(); // other tests have made contexts
  // Has to follow the reset: a static import would hand over the class with contexts left by
  // earlier tests, and `conf` would not throw.
  const { AppContext } = await import("./appContext");
  expect(() => AppContext.conf).toThrow("no configuration");
  const userSettings = { getItem: () => "red" };
  new AppContext({ origin: "a", assetsPath: "a/assets" }, 2, userSettings);
  new AppContext({ origin: "b", assetsPath: "b/assets" });
  expect([AppContext.conf.assetsPath, AppContext.pixelRatio, AppContext.userSettings]).toEqual([
    "b/assets",
    2,
    userSettings,
  ]);
});

it("emits changes of the camera controls, but not their copying", () => {
  const settings = new PreviewControlsSettings();
  const listener = vi.fn();
  settings.sigChange.connect(listener);
  settings.enabled = true;
  settings.enabled = true;
  settings.rotationSensitivity = 3;
  settings.mouseFollow.sensitivity = 2;
  settings.mouseFollow.delaySeconds = -3;
  // Five assignments give four emissions, as setting `enabled` to the value it already has adds
  // none. The mouse-follow edits are heard through the outer settings, and their values are
  // limited: 2 becomes 1, -3 becomes 0.
  expect(listener).toHaveBeenCalledTimes(4);
  expect([settings.mouseFollow.sensitivity, settings.mouseFollow.delaySeconds]).toEqual([1, 0]);

  const other = settings.clone();
  expect(other.equals(settings)).toBe(true);
  other.rotationSensitivity = 4;
  settings.copy(other);
  expect([settings.rotationSensitivity, listener.mock.calls.length]).toEqual([4, 4]);
  // The sensitivity goes from 4 back to 2 silently; the fifth emission comes from the mouse-follow
  // settings, which the edits above moved off their defaults.
  settings.reset();
  expect([settings.equals(new PreviewControlsSettings()), listener.mock.calls.length]).toEqual([true, 5]);
});

it("keeps inches in copies of a font's settings", () => {
  const settings = new FontSettings(true);
  const listener = vi.fn();
  settings.sigChange.connect(listener);
  expect([settings.fontSize, settings.clone().fontSize]).toEqual([50.8, 50.8]);
  // The first copy changes values and emits once; the second finds them equal and stays silent.
  settings.copy(new FontSettings());
  settings.copy(new FontSettings());
  expect(listener.mock.calls).toEqual([[settings]]);
});

it("describes the open project", () => {
  const info = new ProjectInfo();
  const renamed = vi.fn();
  info.sigProjectRenamed.connect(renamed);
  const credit = (authorId: string) => ({ orbidenCredit: { projectId: "p", authorId }, timestamp: "" });
  const scene: ProjectScene = {
    id: "123e4567-e89b-42d3-a456-426614174000",
    name: "Chair",
    description: "",
    credits: [credit("a")],
    folder: "undefined",
    files: [{ purpose: "render", urls: ["old"] }, { purpose: "usdz" }, { purpose: "render", urls: ["new"] }],
    published: ["one"],
    view: { ar: { enabled: true } },
  };
  info.initialize(scene);
  // `initialize` writes the name to its field without `setName`, so opening a project isn't heard
  // as a rename.
  expect(renamed).not.toHaveBeenCalled();
  expect([info.getProjectFolder(), info.getTags(), info.getModelUuid62AsSaved()]).toEqual([
    "",
    [],
    "0YQJpYwUy3rd7jMxOt7hQG",
  ]);
  // A `Map` keeps a key's first position when its value is replaced, so the newer render still
  // comes before the usdz file.
  expect(info.getAllProjectFiles()).toEqual([{ purpose: "render", urls: ["new"] }, { purpose: "usdz" }]);
  expect([info.getLink(), info.getLink() === scene.view]).toEqual([scene.view, false]);

  info.setName("Chair").addPublished("two");
  info.projectForked("f", [credit("b")]);
  expect([renamed.mock.calls, info.getPublished(), info.getRootCredits()]).toEqual([
    [["Chair"]],
    ["two", "one"],
    [credit("a"), credit("b")],
  ]);
  const next = info.regenerateModelUuidToSave();
  expect([info.getFailedLoadID(), info.getModelUuidAsSaved()]).toEqual([scene.id, next]);
  // Depends on the environment of the test run: when unset it is "development", which the
  // production pattern doesn't match.
  expect(info.getAppConfig().defaultEnvironmentId).toBe("501c3b30-8d1d-451f-a847-348f793623ee");
});

it("keeps one project file for each purpose", () => {
  const info = new ProjectInfo();
  info.addProjectFile({ purpose: "old" });
  info.replaceProjectFiles([
    { purpose: "logo", urls: ["a"] },
    { purpose: "usdz" },
    { purpose: "logo", urls: ["b"] },
  ]);
  info.removeProjectFile("usdz");
  expect(info.getAllProjectFiles()).toEqual([{ purpose: "logo", urls: ["b"] }]);
  expect([info.getProjectFile("logo")?.urls, info.getProjectFile("old")]).toEqual([["b"], undefined]);
});

it("knows who owns the project, whether it may be changed, and where it runs", () => {
  const info = new ProjectInfo();
  info.setOwnerId("ada");
  info.setReadonly(true);
  expect([info.getOwnerId(), info.getReadonly(), info.getQeltEnvironment()]).toEqual(["ada", true, QELT_ENV]);
});
