import { isHttpUrl } from "../../../shared/url/external";
import { BrowserInfo } from "../../core/page/browserInfo";
import type { InteractionLibrary } from "../interactionLibrary";
import type { LinkData } from "../model/additionalData";
import type { ShareableStateData } from "./requests";

/** Stores a configuration on the platform and resolves to its id. */
export type ProjectStateStore = (projectId: string, state: object) => Promise<string>;

/** Builds, opens and copies the links of link actions. */
export class LinkActions {
  /** Injected by the viewer, since the platform client is in a higher layer. */
  createProjectStateId: ProjectStateStore | undefined;
  /** By project and configuration, so that each is stored once. */
  private readonly cachedConfigurationIds = new Map<string, string>();

  constructor(private readonly library: InteractionLibrary) {}

  /** Resolves to undefined unless the link is an http(s) URL: project data is untrusted. */
  async constructLink(data: LinkData): Promise<URL | undefined> {
    const { library } = this;
    const source = { link: data.currentProject ? "" : data.link };
    if (data.currentProject) library.sigGetDirectProjectLink.emit(source);
    if (!isHttpUrl(source.link)) {
      console.log("link is invalid:", source.link);
      return undefined;
    }
    const url = new URL(source.link);
    if (data.currentProject && data.currentSceneConfiguration) {
      const shareable: ShareableStateData = {};
      library.sigGetShareableStateData.emit(shareable);
      const id =
        shareable.state &&
        (await this.getConfigurationIdFromState(shareable.state, shareable.projectId ?? ""));
      if (id) url.searchParams.append("config", id);
    }
    if (data.appendParams) library.sigOpenLinkAppendParams.emit(url);
    return url;
  }

  async getConfigurationIdFromState(state: object, projectId: string): Promise<string> {
    const key = JSON.stringify([projectId, state]);
    const cached = this.cachedConfigurationIds.get(key);
    if (cached) return cached;
    if (!this.createProjectStateId) throw new Error("Configuration links need createProjectStateId");
    const id = await this.createProjectStateId(projectId, state);
    if (id) this.cachedConfigurationIds.set(key, id);
    return id;
  }

  async actionToOpenLink(data: LinkData): Promise<void> {
    const url = await this.constructLink(data);
    if (url === undefined) return;
    const { library } = this;
    if (library.additionalPopupHandler) library.additionalPopupHandler({ type: "OPEN_LINK", url });
    else if (BrowserInfo.isIOS()) library.sigNeededAdditionalPopUp.emit({ type: "OPEN_LINK", url });
    else if (data.newTab || library.limits.mayReplacePage()) openWindow(url, data.newTab);
  }

  async actionToCopyLink(data: LinkData): Promise<void> {
    const url = await this.constructLink(data);
    if (url === undefined) return;
    if (BrowserInfo.isIOS()) copyThroughTextArea(url.href);
    else await navigator.clipboard.writeText(url.href);
    console.log("link copied", url.href);
  }
}

function openWindow(url: URL, newTab: boolean): void {
  // Null when the popup is blocked.
  const opened = window.open(url, newTab ? "_blank" : "_self");
  if (opened && newTab) opened.opener = null;
  opened?.focus();
}

/** iOS opens its clipboard API to user gestures only. */
function copyThroughTextArea(text: string): void {
  const area = document.body.appendChild(document.createElement("textarea"));
  area.value = text;
  area.select();
  document.execCommand("copy");
  area.remove();
}
