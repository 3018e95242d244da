import { waitAtMost } from "../../core/async/waitAtMost";
import { uuidToUuidBase62 } from "../../core/uuid";
import { waitForMeshes } from "../../objects/waitForMeshes";
import type { ApiContext } from "../apiContext";
import { API_READY_REQUEST_ID, postMessageWithTransfer } from "../apiMessages";
import { isRestored } from "../messageProtocol";

/** How long screenshots may wait for late meshes. */
const MESH_TIMEOUT_MS = 10_000;

export interface ApiReadyInfo {
  readonly projectName?: string;
  readonly modelId?: string;
  readonly modelIdBase62?: string;
  readonly publishedId?: string;
  readonly workspaceId?: string;
}

export const readinessOperations = {
  /** Also posts the ready message to the parent page, in the current format and in an older one. */
  isReady(context: ApiContext): ApiReadyInfo {
    const { app, apiId } = context;
    const { model } = app.parameters;
    const data: ApiReadyInfo = {
      projectName: app.sharedProject?.scene.name,
      modelId: model || undefined,
      modelIdBase62: /^[\da-f-]{32,36}$/i.test(model) ? uuidToUuidBase62(model) : undefined,
      publishedId: app.sharedProject?.scene.id,
      workspaceId: app.getWorkspace()?.uuid,
    };
    // Only the first time: a new promise would delay a screenshot that follows, even with all meshes there.
    if (context.lateMeshes === undefined) {
      const drawn = app.library.getVisibleObjectsRecursive().filter((object) => object.isTurnedOn());
      context.lateMeshes = waitAtMost(waitForMeshes(drawn), MESH_TIMEOUT_MS).then(() => {
        context.lateMeshes = null;
      });
    }
    postMessageWithTransfer(window.parent, {
      qelt_uuid: apiId,
      requestId: API_READY_REQUEST_ID,
      method: "isReady",
      ok: true,
      data,
      isRestored: isRestored(),
    });
    postMessageWithTransfer(window.parent, {
      qelt_uuid: apiId,
      method: "postViewData",
      response: { status: "success", data },
    });
    app.sigApiReady.emit();
    return data;
  },
};
