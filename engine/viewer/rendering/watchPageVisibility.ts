import type { Listeners } from "../../core/listeners";

/** Reports each change between the page being seen and not: hidden, left, or scrolled out of view in a frame. */
export function watchPageVisibility(connections: Listeners, onChange: (isVisible: boolean) => void): void {
  let wasVisible = true;
  const report = (isVisible: boolean) => {
    if (isVisible === wasVisible) return;
    wasVisible = isVisible;
    onChange(isVisible);
  };
  connections.on(document, "visibilitychange", () => report(!document.hidden));
  connections.on(window, "pagehide", () => report(false));
  connections.on(window, "pageshow", () => report(true));
  const observer = new IntersectionObserver((entries) => report(entries[entries.length - 1].isIntersecting));
  observer.observe(document.body);
  connections.add(() => observer.disconnect());
}
