import type { App } from "../app";

const PAGE_ZOOM_KEYS = ["+", "-", "="];

/** Reports key presses to the embed API, and keeps them from zooming the page. */
export function bindKeyboard(app: App): void {
  app.connections.on(app.documentRoot, "keydown", (event) => {
    const { key, code, altKey, ctrlKey, shiftKey, metaKey } = event;
    app.getEventManager()?.sigCanvasKeyDown.emit({ key, code, altKey, ctrlKey, shiftKey, metaKey });
    if ((ctrlKey || metaKey) && PAGE_ZOOM_KEYS.includes(key)) event.preventDefault();
  });
}
