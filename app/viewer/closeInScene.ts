const press = () => new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true });

/** Closes the topmost list or popup of the scene, as the Escape key does; false if none is open. */
export function closeInScene(): boolean {
  let focused = document.activeElement;
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
  // The key stays inside the scene: outside, it would end the full screen.
  const isInScene = focused?.getRootNode() instanceof ShadowRoot;
  return (isInScene && !focused?.dispatchEvent(press())) || !window.dispatchEvent(press());
}
