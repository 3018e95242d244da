/*
 * Turns one picked file into a texture and announces it on the library's signal, together with the
 * material and the slot choices; the material itself is not changed here. One callback does that
 * work whichever route supplies the file, so a popup that gets its file later can run it and
 * receive the result. A file that cannot be imported ends in a debug signal and an undefined
 * result, not in a rejected promise.
 */
import { processImportedData } from "../../core/files/files";
import { FILE_FORMATS_IMAGE_SVG } from "../../core/files/fileTypes";
import { pickFiles } from "../../core/files/pickFiles";
import { BrowserInfo } from "../../core/page/browserInfo";
import type { MaterialPBR } from "../../materials/materialPbr";
import { createTextureFromFile } from "../../textures/createTextureFromFile";
import type { QeltTexture } from "../../textures/qeltTexture";
import { ImageTexture } from "../../textures/still/imageTexture";
import { SVGTexture } from "../../textures/svg/svgTexture";
import type { InteractionLibrary } from "../interactionLibrary";
import type { UploadData } from "../model/additionalData";
import type { PickedImage, UploadResult } from "./requests";

/** Gets an image from the host page, the app or the user, and asks for it to be put into the material's slots. */
export async function actionToUploadImage(
  library: InteractionLibrary,
  material: MaterialPBR,
  { color, opacity, emission }: UploadData,
): Promise<void> {
  const processFileCb = async (file: PickedImage): Promise<UploadResult | undefined> => {
    const texture = file && (await createTexture(library, file));
    if (!texture) return undefined;
    const result = { m: material, t: texture, color, opacity, emission };
    library.sigImgUploadActionRequest.emit(result);
    return result;
  };

  if (library.imageUploadHandler) {
    console.log("imageUploadHandler");
    await processFileCb(await library.imageUploadHandler(material.getName()));
  } else if (library.additionalPopupHandler) {
    // Here and in the next branch the action resolves once the popup has been asked for; the
    // texture follows when the popup calls `processFileCb`.
    library.additionalPopupHandler({ type: "UPLOAD_IMAGE", processFileCb });
  } else if (BrowserInfo.isIOS() || BrowserInfo.isSafari()) {
    library.sigNeededAdditionalPopUp.emit({ type: "UPLOAD_IMAGE", processFileCb });
  } else {
    await processFileCb(await pickImageFile());
  }
}

/** Lets the user choose an image. Resolves to nothing when the user closes the picker. */
export async function pickImageFile(): Promise<File | undefined> {
  // An empty list has no first element, which is how a closed picker becomes undefined.
  return (await pickFiles(FILE_FORMATS_IMAGE_SVG.array))[0];
}

async function createTexture(
  library: InteractionLibrary,
  file: NonNullable<PickedImage>,
): Promise<QeltTexture | undefined> {
  try {
    // The image data is either the file itself or held under its `blob`; the name comes from the
    // outer object in both cases.
    const texture = await createTextureFromFile(
      await processImportedData("blob" in file ? file.blob : file, file.name),
    );
    if (texture instanceof ImageTexture || texture instanceof SVGTexture) return texture;
    library.sigDebug.emit("Texture not usable");
  } catch {
    library.sigDebug.emit("Error while importing a file");
  }
  return undefined;
}
