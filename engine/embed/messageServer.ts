import { deployment } from "../core/platform/deployment";
import type { App } from "../viewer/app";
import type { ApiContext } from "./apiContext";
import { API_READY_REQUEST_ID, postMessageWithTransfer } from "./apiMessages";
import { type ApiMessage, describeFailure, isRestored, reportFailure } from "./messageProtocol";
import { ACCOUNT_REQUESTS } from "./requests/requestChecks";

type Operations = Readonly<Record<string, (request: never) => unknown>>;

const REFUSED_METHODS = new Set(["eventUpdated", "requestImageUpload", "exit", "copyLink"]);

/** Tells the framing page, if there is one, why there is no scene to show. */
export function postLoadFailure(apiId: string | null, reason: unknown): void {
  if (window.parent === window) return;
  postMessageWithTransfer(window.parent, {
    ...{ qelt_uuid: apiId, requestId: API_READY_REQUEST_ID, method: "isReady" },
    ...{ ok: false, error: describeFailure("isReady", reason), isRestored: isRestored() },
  });
}

/** Serves the requests of the parent window until the viewer is released. Slow ones don't hold up the others. */
export function listenForMessages({ app, apiId }: ApiContext, api: Operations): void {
  const firstScene = new Promise<void>((resolve, reject) => {
    app.connections.connect(app.sigApiReady, resolve);
    app.connections.connect(app.sigLoadFailed, reject);
  });
  // The host's own request may have come before there was anybody to hear it.
  firstScene.catch((reason) => postLoadFailure(apiId, reason));

  async function run(method: string, data: unknown, origin: string): Promise<unknown> {
    if (REFUSED_METHODS.has(method))
      throw new Error(`Event "${method}" is not supposed to be sent to Zintara API.`);
    if (!Object.hasOwn(api, method)) throw new Error("There is no such operation.");
    if (Object.hasOwn(ACCOUNT_REQUESTS, method) && !isTrusted(app, origin))
      throw new Error(`${origin} is not among the project's whitelisted domains.`);
    if (method === "isReady") await firstScene; // an earlier reply would let the host work on an empty scene
    return api[method](data as never);
  }

  app.connections.on(window, "message", async ({ data: message, source, origin }) => {
    if (source !== window.parent || message?.ok !== true) return;
    // A page that expects another project than the browser has restored learns the id from the reply.
    const wasRestored = message.method === "isReady" ? isRestored() : undefined;
    if (message.qelt_uuid !== apiId && !wasRestored) return;
    const { requestId, data } = message as ApiMessage;
    const method = typeof message.method === "string" ? message.method : "";
    // An opaque origin can't be named as a target.
    const reply = (outcome: Partial<ApiMessage>) =>
      postMessageWithTransfer(
        window.parent,
        { qelt_uuid: apiId, requestId, method, isRestored: wasRestored, ...outcome },
        origin === "null" ? "*" : origin,
      );
    try {
      const result = await run(method, data, origin);
      reply(result === undefined ? { ok: true } : { ok: true, data: result });
    } catch (error) {
      reply({ ok: false, error: reportFailure(method, error) });
    }
  });
}

function isTrusted({ parameters }: App, origin: string): boolean {
  if (!/^https?:/.test(origin)) return false;
  const { hostname, protocol } = new URL(origin);
  const isPlatform = protocol === "https:" && `.${hostname}`.endsWith(`.${deployment.platformDomain}`);
  return origin === location.origin || isPlatform || (parameters.settings.domains ?? []).includes(hostname);
}
