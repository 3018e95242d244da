const press = () => new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true });

/** Closes the topmost list or popup of the scene, as the Escape key does; false if none is open. */
export function closeInScene(): boolean {
  const scene = document.querySelector("[data-scene-shown]")?.shadowRoot;
  // This key stays inside the scene: outside, it would end the full screen.
  const isUsed = scene && !(scene.activeElement ?? scene).dispatchEvent(press());
  return isUsed || !window.dispatchEvent(press());
}
