/*
 * Ties the variant pickers of a product page to the configuration of the viewer in a frame.
 * Start-up finds the product's project, shows it, sends the page's choices to the viewer and only
 * then listens in both directions. From there, a change of a picker goes through sendChoices to
 * the viewer, and a change in the viewer comes back through updateShop. No picker elements are
 * stored: each pass queries the page again, so it works on whatever the theme has rendered by
 * then.
 */
import type { ConfiguratorRecord } from "../../../library/configuration/stateRecords";
import { ApiEvents } from "../../apiMessages";
import { findSharedProjectIds } from "../findSharedProjectIds";
import type { QeltModelApi } from "../qeltModelApi";
import { findShownKeys } from "./optionMatching";
import { removeViewer, sendChoices, showProject } from "./shopViewer";

export interface ShopifyOptions {
  /** Lets an option stand for all names that begin with it and the separator. */
  readonly separator?: string;
  /** Finds the fieldsets of radio buttons. */
  readonly pillsSelector?: string;
  readonly dropdownSelector?: string;
}

const DEFAULT_PILLS = "variant-selects fieldset, variant-radios fieldset, .variant-wrapper fieldset";
const DEFAULT_DROPDOWNS = "variant-selects select, variant-radios select, .variant-wrapper select";

const getRadios = (fieldset: Element) => [
  ...fieldset.querySelectorAll<HTMLInputElement>("input[type=radio]"),
];
const getKeys = (options: Iterable<{ readonly value: string }>) => Array.from(options, ({ value }) => value);

/** Keeps the variant pickers of a Shopify theme and the viewer's configuration in step, by the options' values. */
export class ShopifyIntegration {
  private readonly options: ShopifyOptions;
  /**
   * With "/", the options "Red" and "Blue" also cover the name "Red/Matte": choosing "Blue" asks
   * the viewer for "Blue/Matte", because the rest of the name is kept.
   */
  private readonly separator: string;

  /** @param options a string is the separator */
  constructor(
    private readonly client: QeltModelApi,
    private readonly viewerElementId: string,
    private readonly folderId: string,
    private readonly productName: string,
    options: ShopifyOptions | string = {},
  ) {
    this.options = typeof options === "string" ? { separator: options } : options;
    this.separator = this.options.separator ?? "";
  }

  /** Removes the viewer's container from the page of a product that has no project. */
  async init(): Promise<void> {
    const [projectId] = await findSharedProjectIds(this.folderId, this.productName);
    const frame = document.getElementById(this.viewerElementId);
    if (!projectId || !(frame instanceof HTMLIFrameElement)) {
      const reason = projectId
        ? "iframe element not found."
        : `project for product "${this.productName}" not found.`;
      console.error(`Failed to initialize Shopify integration, ${reason}`);
      if (frame instanceof HTMLIFrameElement) removeViewer(frame);
      return;
    }

    showProject(frame, projectId);
    // The frame must have its project's address before the client connects to it. The pickers are
    // then sent before the viewer's changes are listened to, so the page's selection decides the
    // start. Pills and dropdowns go one after the other, so the second reads a state requested
    // after the first has been sent.
    await this.client.init();
    await this.sendPills();
    await this.sendDropdowns();
    await this.client.addEventListener(ApiEvents.CONFIGURATOR_STATE_CHANGE, this.updateShop);
    this.attachListeners();
    // Themes replace their pickers whenever the variant changes.
    const container = document.querySelector("variant-selects")?.parentElement;
    if (container) new MutationObserver(this.attachListeners).observe(container, { childList: true });
  }

  private get pills(): Element[] {
    return [...document.querySelectorAll(this.options.pillsSelector ?? DEFAULT_PILLS)];
  }

  private get dropdowns(): HTMLSelectElement[] {
    return [
      ...document.querySelectorAll<HTMLSelectElement>(this.options.dropdownSelector ?? DEFAULT_DROPDOWNS),
    ];
  }

  /** An element ignores a listener that it has already. */
  private readonly attachListeners = (): void => {
    // This works on repeated calls because the handlers are fields, created once per instance; a
    // new closure on each call would be added again.
    for (const fieldset of this.pills) fieldset.addEventListener("change", this.sendPills);
    for (const select of this.dropdowns) select.addEventListener("change", this.sendDropdowns);
  };

  private readonly sendPills = (): Promise<void> => {
    // Without a checked radio, chosen is undefined and sendChoices sends nothing for this
    // fieldset.
    const read = (radios: HTMLInputElement[]) => ({
      keys: getKeys(radios),
      chosen: radios.find(({ checked }) => checked)?.value,
    });
    return sendChoices(this.client, () => this.pills.map(getRadios).map(read), this.separator);
  };

  private readonly sendDropdowns = (): Promise<void> => {
    const read = (select: HTMLSelectElement) => ({ keys: getKeys(select.options), chosen: select.value });
    return sendChoices(this.client, () => this.dropdowns.map(read), this.separator);
  };

  private readonly updateShop = (state: readonly ConfiguratorRecord[]): void => {
    for (const fieldset of this.pills) {
      const radios = getRadios(fieldset);
      const keys = getKeys(radios);
      for (const key of findShownKeys(state, keys, this.separator)) {
        // Every key comes from keys, so the index is valid. Clicking the label of a radio that is
        // already checked fires no change event, which ends the exchange between page and viewer.
        radios[keys.indexOf(key)].labels?.[0]?.click();
      }
    }
    for (const select of this.dropdowns) {
      for (const key of findShownKeys(state, getKeys(select.options), this.separator)) {
        // Setting the value from a script fires no event, so the theme's element is told
        // separately. That event goes to the element around the select, so it doesn't run
        // sendDropdowns.
        select.value = key;
        document.querySelector("variant-selects")?.dispatchEvent(new Event("change"));
      }
    }
  };
}
