/*
 * Maps the desktop host's API onto the bridge that the app's screens use. Most members pass
 * straight through; the rest adapt arguments, turn downloaded bytes into a blob URL, or do nothing
 * where the desktop has no work to do.
 */
import type { DesktopApi } from "../../shared/desktopApi";
import type { PlatformBridge } from "./platformBridge";

const nothing = async (): Promise<void> => {};

/** The file name of a stored Windows or POSIX path; without one, the id plus the path's extension. */
function archiveFileName(projectId: string, storedPath = ""): string {
  const fileName = storedPath.replaceAll("\\", "/").split("/").at(-1);
  // Empty only if the path is empty or ends in a separator. "/home/ada/projects/" has no dot
  // either, so the id "p1" gives "p1.qelt3".
  if (fileName) return fileName;
  const point = storedPath.lastIndexOf(".");
  return projectId + (point < 0 ? ".qelt3" : storedPath.slice(point).toLowerCase());
}

/** The adapter inside the desktop host, which does nearly all the work itself. */
export function desktopBridge(host: DesktopApi): PlatformBridge {
  // Host functions are handed over as bare references and later called on the bridge's objects, so
  // they must not rely on `this` being the host.
  const { auth, api, files, db, system, platform, hasSystemTitleBar, windowControls, viewer } = host;
  return {
    init: nothing,
    clearAllLocalProjectDownloads: files.clearAllLocalDownloads,
    auth: {
      checkSession: auth.checkSession,
      logout: auth.logout,
      deleteAccount: auth.deleteAccount,
      launchLogin: (options) => auth.openSystemBrowser(options?.target),
      closeLogin: nothing, // the system's browser stays open
      onSessionEstablished: auth.onSessionEstablished,
      onAuthError: auth.onAuthError,
      // Never calls back; the caller still gets an unsubscribe function to call.
      onLoginSurfaceDismissed: () => () => {},
      nativeEmail: auth.nativeEmail,
      checkGate: auth.checkGate,
      resendVerification: auth.resendVerification,
      openHostedPage: auth.openHostedPage,
    },
    api,
    files: {
      downloadProject: files.downloadProject,
      // The caller owns the returned URL and has to revoke it to release the blob. The signal
      // can't cross to the host itself, so an abort is translated into a cancel call.
      async downloadProjectForViewing(url, signal) {
        const cancel = () => void files.cancelProjectBuffer();
        signal.addEventListener("abort", cancel);
        try {
          const archive = await files.fetchProjectBuffer(url);
          return URL.createObjectURL(new Blob([archive], { type: "application/octet-stream" }));
        } finally {
          // Runs on success and failure alike. Cancelling names no download, so a listener left
          // behind could stop a later one.
          signal.removeEventListener("abort", cancel);
        }
      },
      deleteProject: files.deleteProject,
      getLocalViewerUrl: async (projectId, storedPath) =>
        `local-qelt3://projects/${archiveFileName(projectId, storedPath)}`,
      readLocalProjectBase64ByViewerUrl: files.readLocalProjectBase64ByViewerUrl,
      localArchiveHasUnboundVariableCustomizers: files.localArchiveHasUnboundVariableCustomizers,
      localArchiveMissingSnapshotCustomizers: files.localArchiveMissingSnapshotCustomizers,
      releaseTemporaryViewerProjects: nothing,
    },
    db: { getDownloadedProjects: db.getAll, upsertProject: db.upsert, removeProject: db.remove },
    system,
    knownUsers: { read: db.getKnownUsers, write: db.setKnownUsers },
    desktopExtras: { platform, hasSystemTitleBar, windowControls, viewer },
  };
}
