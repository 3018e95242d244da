import type { Listeners } from "../../core/listeners";

/** Reports when the window has moved to a screen of another pixel ratio. Elements keep their size in CSS pixels. */
export function watchPixelRatio(connections: Listeners, onChange: () => void): void {
  const watch = () => {
    // A query only tells that its own ratio has come or gone.
    const stop = connections.on(matchMedia(`(resolution: ${devicePixelRatio}dppx)`), "change", () => {
      stop();
      watch();
      onChange();
    });
  };
  watch();
}
