/*
 * Shows the projects of one folder and narrows them by the search query. All projects of the
 * folder are loaded once and filtered in memory, so typing needs no further request here. The
 * workspace and folder lists serve only the header's titles, which fall back to general names
 * until they are available.
 */
import { useParams } from "react-router";
import { useOnlineStatus } from "../../platform/connection";
import { matchesProjectSearch, useSearchQuery } from "../data/projectSearch";
import { useFolders, useProjects, useWorkspaces } from "../data/queries";
import { ScreenHeader } from "../lists/ScreenHeader";
import { useNavigationDirection } from "../navigation/navigationDirection";
import { BrowseListShell } from "./BrowseListShell";
import { ProjectCard } from "./ProjectCard";

export function ProjectList() {
  const { workspaceId = "", folderId = "" } = useParams();
  const { navigateBack } = useNavigationDirection();
  // Includes the folder, so the scope differs from the workspace's own search and from that of its
  // other folders.
  const query = useSearchQuery(`${workspaceId}/${folderId}`);
  // Chooses only between two sets of messages: an empty result means no match during a search, but
  // no shared projects otherwise.
  const isSearching = query.trim() !== "";
  const workspaces = useWorkspaces();
  const folders = useFolders(workspaceId);
  const { data: projects = [], isPending, error, refetch } = useProjects(folderId);
  // The shell gets the length of this filtered list, so its count and empty state follow the
  // search.
  const shown = projects.filter((project) => matchesProjectSearch(project, query));
  const workspace = workspaces.data?.find(({ id }) => id === workspaceId);
  const folder = folders.data?.find(({ id }) => id === folderId);
  // Used by the breadcrumb and by Back; without a workspace id both lead to the workspace list.
  const parent = workspaceId ? `/workspace/${workspaceId}` : "/";
  return (
    <>
      <ScreenHeader
        title={folder?.name ?? "Folder"}
        parents={[
          { title: "Workspaces", to: "/" },
          { title: workspace?.name ?? "Workspace", to: parent },
        ]}
        searchPlaceholder="Search in this folder"
        onBack={() => navigateBack(parent)}
      />
      <BrowseListShell
        look="tiles"
        query={query}
        isOnline={useOnlineStatus()}
        isLoading={isPending}
        error={error}
        itemsCount={shown.length}
        loadingCount={6}
        emptyMessage={isSearching ? "No matching projects." : "No shared projects in this folder."}
        errorPrefix={isSearching ? "Failed to search projects" : "Failed to load projects"}
        onRetry={refetch}
      >
        {shown.map((project) => (
          <ProjectCard key={project.id} project={project} workspaceId={workspaceId} folderId={folderId} />
        ))}
      </BrowseListShell>
    </>
  );
}
