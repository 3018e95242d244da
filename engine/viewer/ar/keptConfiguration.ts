import type { App } from "../app";

/** In the state of the history entry, which outlives a reload: the configuration that the page was opened with. */
const OPENED_WITH = "openedWithConfiguration";

function setAddress(configuration: string, state: object): void {
  const url = new URL(location.href);
  if (configuration) url.searchParams.set("config", configuration);
  else url.searchParams.delete("config");
  history.replaceState(state, "", url);
}

/**
 * The visitor's choices in the URL of a page of ours, which a phone may load anew on the way back from AR. With the next
 * choice the address is again as the page was opened, or it would go on naming the former ones.
 */
export class KeptConfiguration {
  /** The choices that the URL names. Null while the URL is as the page was opened. */
  private choices: string | null = null;

  constructor(private readonly app: App) {
    if (app.documentRoot !== document) return;
    app.onEachScene((scene) => {
      if (history.state?.[OPENED_WITH] !== undefined) app.runInBackground(this.noteChoices());
      // What the act changes has changed when the page gets its next turn.
      const restore = () => this.choices !== null && app.runInBackground(this.restoreAddress());
      scene.on(document, ["click", "input", "keyup"], () => setTimeout(restore));
    });
  }

  async keep(identifier: string, signal: AbortSignal): Promise<void> {
    const { api, library, parameters, documentRoot } = this.app;
    if (documentRoot !== document) return;
    try {
      let id = parameters.config; // as the page was opened
      if (identifier !== this.app.linkedConfiguration) {
        const state = await api.getProjectState();
        id = await library.interactions.linkActions.getConfigurationIdFromState(state, parameters.model);
      }
      const current = new URL(location.href).searchParams.get("config") ?? "";
      if (signal.aborted || id === current) return;
      setAddress(id, { [OPENED_WITH]: current, ...history.state });
      await this.noteChoices();
    } catch (error) {
      console.warn("The configuration is not kept for the way back from AR:", error);
    }
  }

  private async readChoices(): Promise<string> {
    return JSON.stringify(await this.app.api.getProjectState());
  }

  private async noteChoices(): Promise<void> {
    this.choices = await this.readChoices();
  }

  private async restoreAddress(): Promise<void> {
    if ((await this.readChoices()) === this.choices) return;
    this.choices = null;
    const { [OPENED_WITH]: configuration = "", ...state } = history.state ?? {};
    setAddress(configuration, state);
  }
}
