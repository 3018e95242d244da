import { errorMessage } from "../../../shared/errorMessage";
import { generateDefaultSpinner, synchronizeSpinner } from "../../ui/framework/spinner";
import spinnerStyle from "../../ui/framework/spinner.css?inline";
import type { App } from "../../viewer/app";
import type { QeltApi } from "../qeltApi";
import { PLATFORM_ORIGIN } from "./platformOrigin";

const STYLE = `${spinnerStyle}
:host { display: block; position: relative; height: 400px; overflow: hidden; }
:host([hidden]) { display: none; }
:host > .spinner { --muted: #707070; z-index: 9998; width: 2rem; max-width: 100%; height: auto; pointer-events: none; }
:host > .spinner:has(~ #root .cover) { display: none; } /* which has one of its own */
.problem { position: absolute; inset: 0; z-index: 2147483647; display: grid; place-content: center; justify-items: center; gap: 24px; padding: 24px; background: #0f1117; color: #eef0f6; font: 600 17px system-ui, sans-serif; text-align: center; }
.problem a { color: inherit; font-size: 14px; }
`;

/** Lets the module be imported where there is no page. */
const ElementBase = globalThis.HTMLElement ?? class {};

/**
 * `<qelt-model>`: a viewer in the host page's own document, which lives while the element is connected. It reads the
 * attributes "model", "url", "api-id" and "mode" when it starts, starts again when the first two change, and talks to the
 * platform that served this script.
 */
export class QeltModel extends ElementBase {
  static readonly observedAttributes = ["model", "url"];

  private readonly root = this.attachShadow({ mode: "open" });
  /** Turns until the engine has come and shows the project's own loading screen, or the scene. */
  private spinner: Element | undefined;
  private app: App | undefined;
  private api: QeltApi | undefined;
  private failure: unknown;
  private isStarted = false;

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

  attributeChangedCallback(_name: string, former: string | null, value: string | null): void {
    if (!this.isStarted || value === former) return;
    this.disconnectedCallback();
    this.connectedCallback();
  }

  connectedCallback(): void {
    this.isStarted = true;
    this.root.replaceChildren(Object.assign(document.createElement("style"), { textContent: STYLE }));
    this.start().catch((reason) => {
      this.fail(reason); // without WebGL, for example
      reportError(reason);
    });
  }

  disconnectedCallback(): void {
    this.app?.release();
    this.app = this.api = this.failure = undefined;
    this.isStarted = false;
  }

  /** Tells the visitor, too. The project's own page knows more of a project that isn't open to everyone. */
  private fail(reason: unknown): void {
    this.failure = reason;
    this.spinner?.remove();
    // The viewer names a refusal itself, so what has a cause is a request that failed.
    const hasFailedRequest = reason instanceof Error && reason.cause !== undefined;
    const problem = Object.assign(document.createElement("div"), { className: "problem", role: "alert" });
    problem.append(hasFailedRequest ? "This project could not be opened." : errorMessage(reason));
    const model = this.getAttribute("model");
    if (hasFailedRequest && model) {
      const href = `${PLATFORM_ORIGIN}/p/${encodeURIComponent(model)}`;
      const link = { href, target: "_blank", textContent: "Open in a new tab" };
      problem.append(Object.assign(document.createElement("a"), link));
    }
    this.root.querySelector(".problem")?.remove();
    this.root.append(problem);
  }

  private async start(): Promise<void> {
    this.spinner = generateDefaultSpinner(); // throws on pages that refuse markup from strings
    this.root.append(this.spinner);
    synchronizeSpinner(this.spinner);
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
      this.spinner?.remove();
      if (!this.failure) this.api = app.api;
    });
    app.connections.connect(app.sigLoadFailed, (reason) => this.fail(reason));
    app.runInBackground(app.loadProject());
  }
}
