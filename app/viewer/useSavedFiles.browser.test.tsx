import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { downloadBlob } from "../../engine/core/files/download";
import type { PlatformBridge } from "../platform/platformBridge";
import { PlatformContext } from "../platform/usePlatform";
import { useSavedFiles } from "./useSavedFiles";

const notices: (string | null)[] = [];
const setNotice = (text: string | null) => void notices.push(text);

function Viewer() {
  useSavedFiles("Watch 1.2", setNotice);
  return null;
}

it("names a project's pictures, keeps other names, and reports what was saved", async () => {
  vi.useFakeTimers({ now: new Date(2026, 4, 11, 23, 59), toFake: ["Date"] });
  const names: string[] = [];
  const save = (event: MouseEvent) => {
    event.preventDefault();
    names.push((event.target as HTMLAnchorElement).download);
  };
  document.addEventListener("click", save);
  let report: ((folder: string | null) => void) | undefined;
  const system = {
    onFileSaved(callback: (folder: string | null) => void) {
      report = callback;
      return () => {};
    },
  };
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  root.render(
    <PlatformContext value={{ system } as unknown as PlatformBridge}>
      <Viewer />
    </PlatformContext>,
  );
  await expect.poll(() => report).toBeDefined();

  const picture = new Blob(["a"], { type: "image/png" });
  downloadBlob(picture);
  downloadBlob(picture, "named");
  expect(names).toEqual(["Watch 1.2 2026-05-11.png", "named.png"]);
  report?.("Downloads");
  report?.(null);
  expect(notices).toEqual([null, "Saved to Downloads", "The file could not be saved."]);

  root.unmount();
  document.removeEventListener("click", save);
  vi.useRealTimers();
});
