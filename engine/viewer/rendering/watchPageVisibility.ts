import type { Connections } from "../../core/connections";

/** Reports each change between the page being seen and not: hidden, left, or scrolled out of view in a frame. */
export function watchPageVisibility(connections: Connections, onChange: (isVisible: boolean) => void): void {
  let wasVisible = true;
  const report = (isVisible: boolean) => {
    if (isVisible === wasVisible) return;
    wasVisible = isVisible;
    onChange(isVisible);
  };
  connections.listen(document, "visibilitychange", () => report(!document.hidden));
  connections.listen(window, "pagehide", () => report(false));
  connections.listen(window, "pageshow", () => report(true));
  const observer = new IntersectionObserver((entries) => report(entries[entries.length - 1].isIntersecting));
  observer.observe(document.body);
  connections.add(() => observer.disconnect());
}
