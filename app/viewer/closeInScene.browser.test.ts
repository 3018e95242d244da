/*
 * Checks that each call of closeInScene closes one layer, from the focused list outwards, and
 * reports whether anything closed.
 */
import { expect, it, onTestFinished } from "vitest";
import { closeInScene } from "./closeInScene";

it("closes an open list of the scene, then its popups, and leaves the full screen alone", () => {
  const scene = document.body.appendChild(document.createElement("div"));
  scene.dataset.sceneShown = "true";
  const root = scene.attachShadow({ mode: "open" });
  const list = root.appendChild(document.createElement("button"));
  const open = new Set(["list", "message", "popup", "full screen"]);
  const listeners = new AbortController();
  // A handler closes its layer once and then prevents the default, which makes the later handlers
  // stand back. Once closed, it lets the key pass.
  const closeOn = (target: EventTarget, name: string, capture = false) =>
    target.addEventListener(
      "keydown",
      (event) => !event.defaultPrevented && open.delete(name) && event.preventDefault(),
      { capture, signal: listeners.signal },
    );
  closeOn(list, "list");
  closeOn(root, "message");
  closeOn(window, "popup");
  // A capturing listener on the document runs before the list's own for a key that passes through
  // the document. The last press must still leave this layer open and return false.
  closeOn(document, "full screen", true);
  onTestFinished(() => {
    listeners.abort();
    scene.remove();
  });

  list.focus();
  const press = () => [closeInScene(), open.size];
  expect([press(), press(), press(), press()]).toEqual([
    [true, 3],
    [true, 2],
    [true, 1],
    [false, 1],
  ]);
});
