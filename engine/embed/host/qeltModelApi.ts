import { uuidToUuidBase62 } from "../../core/uuid";
import { QeltImportType } from "../../loading/load/importType";
import type { ApiEventPayloads } from "../eventManager";
import type { ImportSource } from "../operations/importOperations";
import type { ApiReadyInfo } from "../operations/readinessOperations";
import type { ApiImage } from "../operations/textureOperations";
import type { UploadImageHandler } from "../operations/uploadOperations";
import type { ViewState } from "../operations/viewOperations";
import type { ApiMethod, RequestOf, ResultOf } from "../qeltApi";
import { ARGUMENT_NAMES, type PlainMethods, WHOLE_REQUEST } from "./argumentNames";
import { ElementChannel } from "./elementChannel";
import { findSharedProjectIds } from "./findSharedProjectIds";
import { FrameChannel } from "./frameChannel";
import { ShopifyIntegration, type ShopifyOptions } from "./shops/shopifyIntegration";
import { WebshopFormIntegration, type WebshopFormOptions } from "./shops/webshopFormIntegration";
import type { ViewerChannel } from "./viewerChannel";

/** An event of the scene carries the value of the variable that is named like it. */
type Listener<Type extends string> = (
  payload: Type extends keyof ApiEventPayloads ? ApiEventPayloads[Type] : unknown,
) => unknown;

function findViewerElement(idOrSrc: string): Element {
  const byId = document.getElementById(idOrSrc);
  const [element, another] = byId
    ? [byId]
    : [...document.querySelectorAll("[src]")].filter((each) => each.getAttribute("src") === idOrSrc);
  if (!element) throw new Error(`Element with id or src "${idOrSrc}" does not exist`);
  if (another) {
    throw new Error(
      `We can't initialize with [src="${idOrSrc}"] if there is more than one element with the same src, use id`,
    );
  }
  if (element.nodeName !== "IFRAME" && element.nodeName !== "QELT-MODEL")
    throw new Error(`Element with id or src "${idOrSrc}" is not a Orbiden model`);
  return element;
}

/** Declares the methods that `QeltModelApi` defines from its table. */
const PlainClient = class {} as new () => PlainMethods;

/**
 * Drives one viewer from its host page, be it a frame or a `<qelt-model>` element. Until `init` has been called, the
 * operations do nothing.
 */
export class QeltModelApi extends PlainClient {
  private channel: ViewerChannel | undefined;
  private readyInfo: ApiReadyInfo | undefined;

  static {
    for (const [method, names] of Object.entries(ARGUMENT_NAMES)) {
      const toData = (values: unknown[]) => {
        if (names === WHOLE_REQUEST) return values[0];
        return names.length > 0 ? Object.fromEntries(names.map((name, i) => [name, values[i]])) : undefined;
      };
      Reflect.set(QeltModelApi.prototype, method, function (this: QeltModelApi, ...values: unknown[]) {
        return this.send(method as ApiMethod, toData(values) as never);
      });
    }
  }

  /** @param idOrSrc the id or the `src` attribute of the viewer's element */
  constructor(private readonly idOrSrc: string) {
    super();
  }

  get projectInfo(): ApiReadyInfo | undefined {
    return this.readyInfo;
  }

  /** Resolves when the viewer shows its scene. */
  async init(): Promise<void> {
    const element = findViewerElement(this.idOrSrc);
    let { channel } = this;
    // The same element keeps its listeners and pending requests.
    if (channel?.element !== element) {
      channel?.close();
      channel =
        element instanceof HTMLIFrameElement ? new FrameChannel(element) : new ElementChannel(element);
    }
    this.channel = channel;
    this.readyInfo = await channel.connect();
  }

  /** Stops listening to a frame. */
  terminate(): void {
    this.channel?.close();
  }

  importFiles(files: ImportSource, importType: QeltImportType = QeltImportType.WITH_ADDING_TO_LIBRARY) {
    return this.send("importFiles", { files, importType });
  }

  moveObjects(
    objectNamesOrIds: string | readonly string[],
    insertUnderId?: string,
    insertBeforeId?: string,
    keepGlobalPosition = false,
  ) {
    return this.send("moveObjects", { objectNamesOrIds, insertUnderId, insertBeforeId, keepGlobalPosition });
  }

  setViewState(viewState: ViewState, options?: { readonly keepLimitAnchor?: boolean }) {
    return this.send("setViewState", { viewState, keepLimitAnchor: options?.keepLimitAnchor === true });
  }

  /** Without `copy`, the pixel buffer is given away to the viewer. */
  async setTextureData(textureId: string, image: ApiImage, copy = true) {
    if (image instanceof Blob || !copy) return this.send("setTextureData", { textureId, image });
    const { width, height } = image;
    return this.send("setTextureData", { textureId, image: { image: image.image.slice(0), width, height } });
  }

  async addEventListener<Type extends string>(eventType: Type, callback: Listener<Type>): Promise<void> {
    await this.channel?.addListener(eventType, callback);
  }

  async removeEventListener<Type extends string>(eventType: Type, callback: Listener<Type>): Promise<void> {
    await this.channel?.removeListener(eventType, callback);
  }

  /** The scene's upload actions take their images from the handler, and no longer from a file picker. */
  setUploadImageHandler(handler: UploadImageHandler): void {
    void this.channel?.setUploadHandler(handler);
  }

  clearUploadImageHandler(): void {
    void this.channel?.setUploadHandler(null);
  }

  /** Shows the project named like the page's product, and ties the add-to-cart form to it. In place of `init`. */
  async setWebflowEcommerce(folderId: string, productNameElementId: string, options?: WebshopFormOptions) {
    return new WebshopFormIntegration(this, this.idOrSrc, folderId, productNameElementId, options).init();
  }

  /** Shows the project named like the product, and ties the theme's variant pickers to it. In place of `init`. */
  async setShopify(folderId: string, productName: string, options?: ShopifyOptions | string) {
    return new ShopifyIntegration(this, this.idOrSrc, folderId, productName, options).init();
  }

  /** Queries the platform, so it works before `init`. */
  async getProjectUUID(folderId: string, projectName: string, base62 = true): Promise<string | undefined> {
    const [id] = await findSharedProjectIds(folderId, projectName);
    if (!id) console.error(`Project "${projectName}" not found.`);
    return id && base62 ? uuidToUuidBase62(id) : id;
  }

  private send<Method extends ApiMethod>(method: Method, data: RequestOf<Method>): Promise<ResultOf<Method>> {
    return (this.channel?.request(method, data) ?? Promise.resolve()) as Promise<ResultOf<Method>>;
  }
}
