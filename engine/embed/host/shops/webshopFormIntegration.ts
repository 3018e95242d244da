import type { ConfiguratorRecord } from "../../../library/configuration/stateRecords";
import { ApiEvents } from "../../apiMessages";
import { findSharedProjectIds } from "../findSharedProjectIds";
import type { QeltModelApi } from "../qeltModelApi";
import { findShownKeys } from "./optionMatching";
import { removeViewer, sendChoices, showProject } from "./shopViewer";

export interface WebshopFormOptions {
  /** Lets an option stand for all names that begin with it and the separator. */
  readonly separator?: string;
  readonly formSelector?: string;
}

const DEFAULT_FORM_SELECTOR = ".w-commerce-commerceaddtocartform";

const getKeys = (select: HTMLSelectElement) => Array.from(select.options, (option) => option.text);

/** Keeps the selects of a Webflow add-to-cart form and the viewer's configuration in step, by the options' labels. */
export class WebshopFormIntegration {
  private readonly separator: string;
  private readonly selects: readonly HTMLSelectElement[];

  constructor(
    private readonly client: QeltModelApi,
    private readonly viewerElementId: string,
    private readonly folderId: string,
    private readonly productNameElementId: string,
    { separator = "", formSelector = DEFAULT_FORM_SELECTOR }: WebshopFormOptions = {},
  ) {
    const form = document.querySelector(formSelector);
    if (!form) throw new Error(`The page has no form "${formSelector}".`);
    this.separator = separator;
    this.selects = [...form.querySelectorAll("select")];
    console.log("Selects:", this.selects);
  }

  /** Removes the viewer's container from the page of a product that has no project. */
  async init(): Promise<void> {
    const frame = document.getElementById(this.viewerElementId);
    const heading = document.getElementById(this.productNameElementId);
    if (!(frame instanceof HTMLIFrameElement))
      throw new Error(`The page has no iframe "${this.viewerElementId}".`);
    if (!heading) throw new Error(`The page has no product name element "${this.productNameElementId}".`);
    // biome-ignore lint/performance/useDomNodeTextContent: the name is what the visitor sees
    const projectId = (await findSharedProjectIds(this.folderId, heading.innerText)).at(-1);
    if (!projectId) return removeViewer(frame);

    showProject(frame, projectId);
    await this.client.init();
    await this.updateModel();
    await this.client.addEventListener(ApiEvents.CONFIGURATOR_STATE_CHANGE, this.updateShop);
    console.log("Init:", this.selects);
    for (const select of this.selects) select.addEventListener("change", this.updateModel);
  }

  private readonly updateModel = (): Promise<void> => {
    const read = (select: HTMLSelectElement) => ({
      keys: getKeys(select),
      chosen: select.selectedOptions[0]?.text,
    });
    return sendChoices(this.client, () => this.selects.map(read), this.separator);
  };

  private readonly updateShop = (state: readonly ConfiguratorRecord[]): void => {
    for (const select of this.selects) {
      const keys = getKeys(select);
      for (const key of findShownKeys(state, keys, this.separator)) {
        const index = keys.indexOf(key);
        if (index === select.selectedIndex) continue; // or the viewer and the shop would answer each other for ever
        select.selectedIndex = index;
        select.dispatchEvent(new Event("change", { bubbles: true }));
      }
    }
  };
}
