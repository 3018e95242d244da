import { create } from "zustand";
import { devtools } from "zustand/middleware";
import type { App } from "../viewer/app";

export type SavingStatus = "INITIAL" | "IN_PROGRESS" | "SHARE_IN_PROGRESS" | "SUCCESS" | "ERROR";

/** The statuses that move on by themselves. */
const STATUS_CONFIG: Partial<Record<SavingStatus, { timeout: number; nextStatus: SavingStatus }>> = {
  SUCCESS: { timeout: 2000, nextStatus: "INITIAL" },
  ERROR: { timeout: 8000, nextStatus: "INITIAL" },
};

export const isBusy = (status: SavingStatus): boolean =>
  status === "IN_PROGRESS" || status === "SHARE_IN_PROGRESS";

export type PopupName = "upload" | "share" | "error" | "processing" | "dialog";

export interface DialogButton {
  readonly label: string;
  readonly color?: string;
  onClick(): void;
}

export interface PopupData {
  readonly title?: string;
  readonly message?: string;
  readonly dismissible?: boolean;
  readonly dialogButtons?: readonly DialogButton[];
}

export interface SaveErrorContext {
  readonly feature: "project_save";
  readonly phase: "share" | "save";
  readonly projectId: string | null;
  readonly isSubset: boolean;
}

export interface AppState {
  app?: App;
  /** "preview", "upload", or whatever else the host has passed. */
  mode: string;
  folderId?: string;
  user?: { readonly uuid: string };
  workspace?: { readonly uuid: string };
  /** Until the first message of the host has been handled. */
  isLoading: boolean;
  popupOpen: PopupName | null;
  popupData: PopupData | null;
  savingStatus: SavingStatus;
  /** While `runExclusively` runs a step. */
  isProcessing: boolean;
  /** Since an upload has succeeded. */
  isUploaded: boolean;
  onClientError?: (error: unknown, context: SaveErrorContext) => void;
}

export const useAppStore = create<AppState>()(
  devtools(
    (): AppState => ({
      mode: "preview",
      isLoading: true,
      popupOpen: null,
      popupData: null,
      savingStatus: "INITIAL",
      isProcessing: false,
      isUploaded: false,
    }),
    {
      name: "app-store",
    },
  ),
);

/** Only one step at a time may use or change the project. */
export const isWorking = ({ savingStatus, isProcessing }: AppState): boolean =>
  isProcessing || isBusy(savingStatus);

/** Runs a step that uses or changes the project, after those that have begun or wait. A step must not call this itself. */
export async function runExclusively<T>(step: () => Promise<T>): Promise<T> {
  while (isWorking(useAppStore.getState())) {
    await new Promise<void>((resolve) => {
      const stop = useAppStore.subscribe((state) => {
        if (isWorking(state)) return;
        stop();
        resolve();
      });
    });
  }
  useAppStore.setState({ isProcessing: true });
  try {
    return await step();
  } finally {
    useAppStore.setState({ isProcessing: false });
  }
}

let savingTimeoutId: ReturnType<typeof setTimeout> | undefined;

export function clearSavingTimeout(): void {
  clearTimeout(savingTimeoutId);
}

export function setSavingStatus(savingStatus: SavingStatus): void {
  clearSavingTimeout();
  useAppStore.setState({ savingStatus });
  const change = STATUS_CONFIG[savingStatus];
  if (change) savingTimeoutId = setTimeout(() => setSavingStatus(change.nextStatus), change.timeout);
}

export function setPopupOpen(popupOpen: PopupName | null, popupData: PopupData | null = null): void {
  useAppStore.setState({ popupOpen, popupData });
}

/** Back to the upload, as long as there is no project to see. */
export function closePopup(): void {
  setPopupOpen(useAppStore.getState().mode === "upload" ? "upload" : null);
}

/** Also writes it into the page's URL. */
export function setMode(mode: string): void {
  const url = new URL(location.href);
  url.searchParams.set("mode", mode);
  history.replaceState(history.state, "", url);
  useAppStore.setState({ mode });
}
