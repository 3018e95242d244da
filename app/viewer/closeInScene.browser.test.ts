import { expect, it, onTestFinished } from "vitest";
import { closeInScene } from "./closeInScene";

it("closes an open list of the scene, then its popups, and leaves the full screen alone", () => {
  const scene = document.body.appendChild(document.createElement("div"));
  const list = document.createElement("button");
  scene.attachShadow({ mode: "open" }).append(list);
  const open = new Set(["list", "popup", "full screen"]);
  const listeners = new AbortController();
  const closeOn = (target: EventTarget, name: string, capture = false) =>
    target.addEventListener("keydown", (event) => open.delete(name) && event.preventDefault(), {
      capture,
      signal: listeners.signal,
    });
  closeOn(list, "list");
  closeOn(window, "popup");
  closeOn(document, "full screen", true);
  onTestFinished(() => {
    listeners.abort();
    scene.remove();
  });

  list.focus();
  const steps = [closeInScene(), [...open], closeInScene(), [...open], closeInScene()];
  expect(steps).toEqual([true, ["popup", "full screen"], true, ["full screen"], false]);
});
