/*
 * Shows a workspace's folders or, while a search is active, the matching projects of the
 * workspace. The workspace id from the route drives the folder request, the search query and the
 * links. Each mode hands its own loading, error and retry values to BrowseListShell, which chooses
 * what to display.
 */
import { Folder } from "lucide-react";
import { useParams } from "react-router";
import { useOnlineStatus } from "../../platform/connection";
import { useSearchQuery } from "../data/projectSearch";
import { useFolders, useWorkspaceProjectSearch, useWorkspaces } from "../data/queries";
import { BrowseRow } from "../lists/BrowseRow";
import { ScreenHeader } from "../lists/ScreenHeader";
import { useNavigationDirection } from "../navigation/navigationDirection";
import { BrowseListShell } from "./BrowseListShell";
import { ProjectCard } from "./ProjectCard";

export function FolderList() {
  const { workspaceId = "" } = useParams();
  const { navigateBack } = useNavigationDirection();
  const isOnline = useOnlineStatus();
  // The workspace id is passed as the scope of the search; ProjectList passes workspace and folder
  // together.
  const query = useSearchQuery(workspaceId);
  const workspaces = useWorkspaces();
  // Called during a search too, since hooks can't be conditional; the folder list is then simply
  // not rendered.
  const folders = useFolders(workspaceId);
  // Matches can lie in different folders, so each card below gets the folder id of its own
  // project, and its key combines both ids.
  const search = useWorkspaceProjectSearch({ workspaceId, query });
  // The name comes from the workspace list. Until that has loaded, or if the id isn't in it, the
  // header shows "Workspace".
  const workspace = workspaces.data?.find(({ id }) => id === workspaceId);
  return (
    <>
      <ScreenHeader
        title={workspace?.name ?? "Workspace"}
        parents={[{ title: "Workspaces", to: "/" }]}
        searchPlaceholder="Search in this workspace"
        onBack={() => navigateBack("/")}
      />
      {search.isSearching ? (
        <BrowseListShell
          look="tiles"
          query={query}
          isOnline={isOnline}
          isLoading={search.isLoading}
          error={search.error}
          itemsCount={search.results.length}
          loadingCount={6}
          emptyMessage="No matching projects."
          errorPrefix="Failed to search projects"
          onRetry={search.refetch}
        >
          {search.results.map((project) => (
            <ProjectCard
              key={`${project.folderId} ${project.id}`}
              project={project}
              workspaceId={workspaceId}
              folderId={project.folderId}
              source="search"
            />
          ))}
        </BrowseListShell>
      ) : (
        <BrowseListShell
          look="rows"
          isOnline={isOnline}
          isLoading={folders.isPending}
          error={folders.error}
          itemsCount={folders.data?.length ?? 0}
          loadingCount={4}
          emptyMessage="No folders found."
          errorPrefix="Failed to load folders"
          onRetry={folders.refetch}
        >
          {folders.data?.map(({ id, name }) => (
            <BrowseRow key={id} to={`/workspace/${workspaceId}/folder/${id}`} name={name} icon={<Folder />} />
          ))}
        </BrowseListShell>
      )}
    </>
  );
}
