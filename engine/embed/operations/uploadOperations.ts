/*
 * Lets the host supply images for the scene's upload actions, in two ways. It can list the
 * material slots that those actions fill and apply an image to one of them, or it can provide a
 * handler that is asked whenever an action needs an image. Both ways go through the single
 * `imageUploadHandler` of the scene's interactions. Without a function as handler, the question
 * goes to the parent window, and `respondImageUpload` delivers the answer.
 */
import type { UploadData } from "../../interactions/model/additionalData";
import type { PickedImage } from "../../interactions/runtime/requests";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { MaterialPBR } from "../../materials/materialPbr";
import type { ApiContext } from "../apiContext";
import {
  getUploadImageTargetId,
  postMessageWithTransfer,
  toPublicUploadImageTargets,
  UPLOAD_IMAGE_SLOTS,
  type UploadImageTarget,
} from "../apiMessages";

export type UploadImageHandler = (materialName: string) => PickedImage | Promise<PickedImage>;

/**
 * Adds what is needed to apply an image inside the viewer. The list for the host is converted to
 * its public form first.
 */
interface Target extends UploadImageTarget {
  readonly material: MaterialPBR;
  readonly additionalData: UploadData;
}

/** The material slots that the scene's upload actions fill, each once. */
export function collectUploadImageTargets(library: SceneLibrary): Target[] {
  // A map keeps the order of insertion, so the targets come in the order of the actions.
  const targets = new Map<string, Target>();
  for (const action of library.interactions.getAll().flatMap((interaction) => interaction.getActions())) {
    const material = action.object.data;
    if (action.type !== "UPLOAD_IMAGE" || !(material instanceof MaterialPBR)) continue;
    for (const slot of UPLOAD_IMAGE_SLOTS) {
      const id = getUploadImageTargetId(material, slot.slotKey);
      // The first action that fills a slot defines its target; later ones for the same slot add
      // nothing.
      if (targets.has(id) || !(action.additionalData as UploadData)[slot.slotKey]) continue;
      // Exactly one slot is switched on. An action that fills both color and opacity yields two
      // targets, the first with color true and the other two false.
      const additionalData = { color: false, opacity: false, emission: false, [slot.slotKey]: true };
      targets.set(id, { id, materialName: material.getName(), ...slot, material, additionalData });
    }
  }
  return [...targets.values()];
}

/**
 * The promise stays open until `respondImageUpload` calls the resolver that is kept in the
 * context.
 */
function askParentWindow(context: ApiContext, materialName: string): Promise<PickedImage> {
  const message = { qelt_uuid: context.apiId, method: "requestImageUpload", ok: true, data: materialName };
  postMessageWithTransfer(window.parent, message);
  return new Promise((resolve) => {
    context.resolveImageUpload = resolve;
  });
}

export const uploadOperations = {
  getUploadImageTargets: ({ app }: ApiContext) =>
    toPublicUploadImageTargets(collectUploadImageTargets(app.library)),

  // A material with two upload slots has two targets, but its name is listed once.
  getUploadableMaterials: ({ app }: ApiContext) => [
    ...new Set(collectUploadImageTargets(app.library).map(({ materialName }) => materialName)),
  ],

  async applyUploadImageTarget(
    { app: { library, renderer } }: ApiContext,
    { targetId, image, name }: { readonly targetId: string; readonly image: Blob; readonly name?: string },
  ): Promise<void> {
    // Collected afresh, so an id from an earlier list is refused once its action or material has
    // left the scene.
    const target = collectUploadImageTargets(library).find(({ id }) => id === targetId);
    if (!target) throw new Error(`Upload image target "${targetId}" was not found.`);
    const { interactions } = library;
    const formerHandler = interactions.imageUploadHandler;
    // A file brings its own name. A bare blob gets the given one, or the default when that is
    // missing or empty.
    interactions.imageUploadHandler = async () =>
      image instanceof File ? image : { blob: image, name: name || "upload-image.png" };
    // The action calls the handler at once. Restoring it later would mix up calls that overlap.
    const upload = interactions.applyUploadImage(target.material, target.additionalData);
    interactions.imageUploadHandler = formerHandler;
    await upload;
    renderer.requestRender();
  },

  /** Functions can't cross a frame: without a handler, upload actions ask the framing page for their image. */
  setUploadImageHandler(context: ApiContext, request?: { readonly handler?: UploadImageHandler }): void {
    const handler = request?.handler ?? ((name) => askParentWindow(context, name));
    // The async wrapper turns a plain result into a promise, and an error thrown by the handler
    // into a rejection.
    context.app.library.interactions.imageUploadHandler = async (name) => handler(name);
  },

  clearUploadImageHandler({ app }: ApiContext): void {
    app.library.interactions.imageUploadHandler = undefined;
  },

  // Leaving out the image ends the request without one. With no request made so far nothing
  // happens, and a repeated answer has no effect, as a promise settles once.
  respondImageUpload(context: ApiContext, image?: PickedImage): void {
    context.resolveImageUpload?.(image);
  },
};
