/*
 * Exercises the actions that reach out of the page: opening and copying links, and asking the user
 * for an image. Each test gets a fresh library, whose signals append to results and popups, and
 * spies take the place of the browser calls. Actions called directly are awaited, while those
 * started through applyAction are polled for.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { BrowserInfo } from "../../core/page/browserInfo";
import { MaterialPBR } from "../../materials/materialPbr";
import { readTestFile } from "../../textures/testing/testFile";
import { InteractionLibrary } from "../interactionLibrary";
import type { LinkData } from "../model/additionalData";
import { InteractionAction } from "../model/interactionAction";
import { ref } from "../testing/testParts";
import type { PopupRequest } from "./requests";

const LINK: LinkData = {
  link: "https://a.test/",
  currentProject: false,
  currentSceneConfiguration: false,
  appendParams: false,
  newTab: true,
};
const SLOTS = { color: true, opacity: false, emission: true };

let library: InteractionLibrary;
/** The types of uploaded textures, and the messages about failures. */
let results: string[];
let popups: PopupRequest[];

beforeEach(() => {
  library = new InteractionLibrary();
  results = [];
  popups = [];
  library.sigImgUploadActionRequest.connect(({ t }) => results.push(t.type));
  library.sigDebug.connect((message) => results.push(message));
  library.sigNeededAdditionalPopUp.connect((request) => popups.push(request));
  vi.spyOn(console, "log").mockImplementation(() => {});
});

afterEach(() => vi.restoreAllMocks());

it("opens a link in a tab that can't reach back, in place, or on iOS after a confirmation", async () => {
  const tab = { opener: window, focus: () => {} };
  // The first call returns the tab and the second null, as for a blocked popup, so opening in
  // place also has to cope without a window.
  const open = vi
    .spyOn(window, "open")
    .mockReturnValueOnce(tab as unknown as Window)
    .mockReturnValue(null);
  await library.linkActions.actionToOpenLink(LINK);
  await library.linkActions.actionToOpenLink({ ...LINK, newTab: false });
  // From here the link goes out as a popup request instead, which is why window.open is expected
  // to have only two calls.
  vi.spyOn(BrowserInfo, "isIOS").mockReturnValue(true);
  await library.linkActions.actionToOpenLink(LINK);
  expect(open.mock.calls.map(([url, target]) => `${url} ${target}`)).toEqual([
    "https://a.test/ _blank",
    "https://a.test/ _self",
  ]);
  expect([tab.opener, popups]).toEqual([null, [{ type: "OPEN_LINK", url: new URL(LINK.link) }]]);
});

it("copies a link, on iOS through a selection", async () => {
  const copied: string[] = [];
  vi.spyOn(navigator.clipboard, "writeText").mockImplementation(async (text) => void copied.push(text));
  // Reads the textarea during the command, because it is gone from the document afterwards. The
  // value of push is the new length, so the mock returns true, like a successful copy.
  vi.spyOn(document, "execCommand").mockImplementation(
    (command) => copied.push(`${command} ${document.querySelector("textarea")?.value}`) > 0,
  );
  library.applyAction(new InteractionAction("COPY_LINK", null, LINK));
  await expect.poll(() => copied).toHaveLength(1);
  vi.spyOn(BrowserInfo, "isIOS").mockReturnValue(true);
  await library.linkActions.actionToCopyLink(LINK);
  expect([copied, document.querySelector("textarea")]).toEqual([[LINK.link, `copy ${LINK.link}`], null]);
});

it("uploads still images only", async () => {
  const files = await Promise.all(
    ["quadrants.png", "quadrants.webp", "quadrants.svg", "moving.gif"].map((name) => readTestFile(name)),
  );
  for (const file of [
    ...files,
    null,
    { blob: files[0], name: "named.png" },
    { blob: new Blob(["x"]), name: "cut.webp" },
  ]) {
    library.imageUploadHandler = async () => file;
    await library.applyUploadImage(new MaterialPBR(), SLOTS);
  }
  // Seven inputs leave six entries in the same order, since null adds neither a texture nor a
  // message.
  expect(results).toEqual([
    "IMAGE",
    "IMAGE",
    "SVG",
    "Texture not usable",
    "IMAGE",
    "Error while importing a file",
  ]);
});

it("asks for the image with the file picker, or in Safari after a confirmation", async () => {
  const file = await readTestFile("quadrants.jpg");
  // Plays the user's part: notes which files the picker would accept, puts one in and reports the
  // change. A DataTransfer supplies the list, as a FileList can't be constructed directly.
  vi.spyOn(HTMLInputElement.prototype, "click").mockImplementation(function (this: HTMLInputElement) {
    results.push(this.accept);
    const transfer = new DataTransfer();
    transfer.items.add(file);
    this.files = transfer.files;
    this.dispatchEvent(new Event("change"));
  });
  library.applyAction(new InteractionAction("UPLOAD_IMAGE", ref("MATERIAL", new MaterialPBR())));
  await expect.poll(() => results).toEqual([".jpeg,.jpg,.jpe,.png,.tga,.webp,.avif,.svg", "IMAGE"]);

  vi.spyOn(BrowserInfo, "isSafari").mockReturnValue(true);
  await library.applyUploadImage(new MaterialPBR(), SLOTS);
  const [popup] = popups;
  expect(popup.type === "UPLOAD_IMAGE" && (await popup.processFileCb(file))).toMatchObject(SLOTS);
  // Two entries come from the first upload and one from processFileCb; had the picker been clicked
  // in Safari, its accept list would be here too.
  expect(results).toHaveLength(3);
});
