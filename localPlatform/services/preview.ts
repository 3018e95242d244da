/*
 * Serves the page around the preview module and a short help page on sharing. The preview passes a
 * row of gates, each of which may answer instead: sign-in, open account steps, a missing project,
 * a foreign workspace. What is left is written into data attributes of the document, next to a
 * picker for the destination folder.
 */
import { sortFoldersForDisplay } from "../../shared/displayOrder";
import type { PlatformRequest, PlatformResponse } from "../http";
import { html } from "../pages/html";
import { htmlResponse, ICON, page } from "../pages/page";
import { POLICY, PROBLEM, WAITING_STYLE } from "../pages/viewerPage";
import type { Platform } from "../platform";
import type { Folder } from "../sample/workspaces";
import { toOpenStep, toSignIn } from "./accounts/gates";

/** The page that hosts the preview module: of a `?project=`, or else for an upload into a `?folder=`. */
export function showPreview(platform: Platform, request: PlatformRequest): PlatformResponse {
  const { library } = platform;
  const account = platform.accountOf(request);
  if (account === null) return toSignIn(request);
  // An account with a step still open gets that step's response instead of the preview.
  const step = toOpenStep(account);
  if (step !== null) return step;
  const query = request.url.searchParams;
  const found = library.project(query.get("project") ?? "");
  const project = found?.item;
  // Applies only if the URL names a project; a deleted one is treated like one that doesn't exist.
  if (query.has("project") && (!project || project.deleted)) {
    const words = html`<h1>There is no such project</h1><p>It may have been deleted. You can <a href="/preview/">upload a model</a> instead.</p>`;
    return page("No project", words, { status: 404 });
  }
  // The project's own folder wins over `?folder=`. If neither leads to a folder, the account's
  // first workspace is used.
  const folder = library.folder(found?.item.folderId ?? query.get("folder") ?? "");
  const workspace = folder?.workspace ?? library.workspacesOf(account).at(0);
  // The folder may come straight from the URL, so its workspace must be checked against the
  // account's own before anything about it is shown.
  if (!workspace || !account.workspaceIds.includes(workspace.id)) {
    const words = html`<h1>You need a workspace</h1><p>Ask a colleague to invite you to the one that this project belongs in.</p>`;
    return page("No workspace", words, { status: 403 });
  }

  // Without a folder in the URL, uploads go to the home folder.
  const chosen = folder?.item ?? workspace.folders[0];
  // The preselected folder is recognised by reference, so `chosen` has to be the same object as in
  // the workspace's list. It is picked from the stored order, in which the home folder comes
  // first, not from the display order.
  const option = (item: Folder) =>
    html`<option value="${item.id}"${item === chosen && html` selected`}>${item.name}</option>`;
  // Offers the folders of all the account's workspaces, one group for each, with the workspace's
  // id on the group.
  const destinations = library
    .workspacesOf(account)
    .map(
      ({ id, name, folders }) =>
        html`<optgroup label="${name}" data-workspace="${id}">${sortFoldersForDisplay(folders).map(option)}</optgroup>`,
    );
  // The right is checked in the workspace settled above. Without it, a hint takes the place of the
  // picker.
  const destination = platform.may(request, workspace, "project_create")
    ? html`Save to the folder <select>${destinations}</select><br>You are signed in as ${account.email}. Orbiden Manager shows the model once it is shared.`
    : html`Your role doesn't include saving projects. To upload a model, ask the owner of ${workspace.name} for another role.`;
  // `data-folder` stays empty when neither a project nor the URL gave a folder, even though the
  // picker then preselects the home folder. The label starts out hidden.
  const { text } = html`<!doctype html>
<html lang="en" data-user="${account.id}" data-workspace="${workspace.id}" data-folder="${folder?.item.id ?? ""}" data-project="${project?.id ?? ""}" data-name="${project?.name ?? ""}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Preview · Orbiden</title>
<link rel="icon" href="${ICON}">
<style>
@font-face { font-family: "Inter Variable"; font-weight: 100 900; src: url(/hosted/inter.woff2); }
html { color-scheme: light dark; }
html, body { height: 100%; margin: 0; overflow: hidden; }
${WAITING_STYLE}
#destination { position: fixed; inset: calc(50% + 120px) 0 auto; z-index: 1000000; width: fit-content; max-width: min(90%, 420px); margin: auto; text-align: center; color: #40454f; color-scheme: light; font: 14px "Inter Variable", system-ui, sans-serif; }
#destination select { margin-bottom: 10px; padding: 6px; border: 1px solid GrayText; border-radius: 8px; background: Field; color: FieldText; font: inherit; font-weight: 600; }
</style>
<body class="waiting">
${PROBLEM}
<label id="destination" hidden>${destination}</label>
<script type="module" src="/preview.js"></script>
</body>
</html>`;
  // Adds a directive to the shared content policy that keeps the page from being framed by any
  // site.
  return htmlResponse(text, `${POLICY}; frame-ancestors 'none'`);
}

export const showSharingHelp = (): PlatformResponse =>
  page(
    "Sharing",
    html`<h1>Sharing a project</h1><p>Sharing publishes the project as it is at that moment. Anyone can open a public link; a private one opens only for the members of your workspace.</p><p>With augmented reality on, visitors can place the model in their room.</p>`,
  );
