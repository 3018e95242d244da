import type { App } from "../../viewer/app";
import type { QeltApi } from "../qeltApi";
import { PLATFORM_ORIGIN } from "./platformOrigin";

const STYLE =
  ":host { display: block; position: relative; height: 400px; overflow: hidden; } :host([hidden]) { display: none; }";

/** Lets the module be imported where there is no page. */
const ElementBase = globalThis.HTMLElement ?? class {};

/**
 * `<qelt-model>`: a viewer in the host page's own document, which lives while the element is connected. It reads the
 * attributes "model", "url", "api-id" and "mode" when it starts, and talks to the platform that served this script.
 */
export class QeltModel extends ElementBase {
  private readonly root = this.attachShadow({ mode: "open" });
  private app: App | undefined;
  private api: QeltApi | undefined;
  private failure: unknown;

  static define(): void {
    if (!customElements.get("qelt-model")) customElements.define("qelt-model", QeltModel);
  }

  /** Undefined until the viewer shows its scene. */
  getApi(): QeltApi | undefined {
    return this.api;
  }

  /** Why there is no scene to show, if so. */
  getFailure(): unknown {
    return this.failure;
  }

  connectedCallback(): void {
    this.root.replaceChildren(Object.assign(document.createElement("style"), { textContent: STYLE }));
    this.start().catch((reason) => {
      this.failure = reason; // without WebGL, for example
      reportError(reason);
    });
  }

  disconnectedCallback(): void {
    this.app?.release();
    this.app = this.api = this.failure = undefined;
  }

  private async start(): Promise<void> {
    const [{ App }, { bindAll }] = await Promise.all([
      import("../../viewer/app"),
      import("../../viewer/wiring/bindAll"),
    ]);
    if (!this.isConnected || this.app) return;
    const options = { deferLoad: true, useVisualBounds: true }; // the page may scale the element
    const app = new App(this.root, this, PLATFORM_ORIGIN, options);
    this.app = app;
    bindAll(app);
    app.connections.connect(app.sigApiReady, () => {
      if (!this.failure) this.api = app.api;
    });
    app.connections.connect(app.sigLoadFailed, (reason) => {
      this.failure = reason;
    });
    app.runInBackground(app.loadProject());
  }
}
