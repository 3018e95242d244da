/*
 * Mounts `useSavedFiles` in a real page with a fake platform, saves files through the engine's
 * `downloadBlob`, and plays the platform's reports by hand. The names come from the clicked links,
 * the notes from the rendered text.
 */
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { downloadBlob } from "../../engine/core/files/download";
import type { PlatformBridge } from "../platform/platformBridge";
import { PlatformContext } from "../platform/usePlatform";
import { useSavedFiles } from "./useSavedFiles";

function Viewer() {
  return <p id="note">{useSavedFiles("Watch 1.2")}</p>;
}

it("names a project's pictures, keeps other names, and says for some seconds what was saved", async () => {
  // Just the date is faked, so the note's timer and the polling run in real time. Months count
  // from 0, so 4 is May.
  vi.useFakeTimers({ now: new Date(2026, 4, 11, 23, 59), toFake: ["Date"] });
  const names: string[] = [];
  // Listens in the bubbling phase, after the hook's capturing listener has set the name.
  // Preventing the default keeps the browser from saving a file.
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
  // Once the callback is registered, the hook's effects have run; an earlier click could go
  // unnamed.
  await expect.poll(() => report).toBeDefined();

  const picture = new Blob(["a"], { type: "image/png" });
  downloadBlob(picture);
  downloadBlob(picture, "named");
  expect(names).toEqual(["Watch 1.2 2026-05-11.png", "named.png"]);
  const readNote = () => document.querySelector("#note")?.textContent;
  report?.("Downloads");
  await expect.poll(readNote).toBe("Saved to Downloads");
  report?.(null);
  await expect.poll(readNote).toBe("The file was not saved.");
  // The note lasts 4000 ms, longer than polling waits by default.
  await expect.poll(readNote, { timeout: 15_000 }).toBe("");

  root.unmount();
  document.removeEventListener("click", save);
  vi.useRealTimers();
});
