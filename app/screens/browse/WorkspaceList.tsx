/*
 * Lists the user's workspaces as links to their folders, each with its picture or a briefcase
 * icon. This is the top of the browse hierarchy, so the header has no parents and Back shows the
 * menu panel.
 */
import { BriefcaseBusiness } from "lucide-react";
import { useState } from "react";
import { useOnlineStatus } from "../../platform/connection";
import { FadeInImage } from "../../ui/FadeInImage";
import { useSearchQuery } from "../data/projectSearch";
import { useWorkspaces } from "../data/queries";
import { useLayoutContext } from "../layout/layoutContext";
import { BrowseRow } from "../lists/BrowseRow";
import { ScreenHeader } from "../lists/ScreenHeader";
import { BrowseListShell } from "./BrowseListShell";
import { resolveWorkspacePictureUrl } from "./workspacePicture";

export function WorkspaceList() {
  const { showMenuPanel } = useLayoutContext();
  useSearchQuery(""); // there is nothing to search here, but it ends the search of a workspace
  // The empty default keeps the count and the mapping valid before data arrives; the shell checks
  // isPending first, so it isn't shown as an empty list.
  const { data: workspaces = [], isPending, error, refetch } = useWorkspaces();
  // Ids whose picture failed to load; they get the fallback icon until this screen is mounted
  // again. Updates copy the Set, because React ignores a state change that returns the same
  // object.
  const [failedIds, setFailedIds] = useState<ReadonlySet<string>>(new Set());
  return (
    <>
      <ScreenHeader title="Workspaces" onBack={showMenuPanel} />
      <BrowseListShell
        look="rows"
        isOnline={useOnlineStatus()}
        isLoading={isPending}
        error={error}
        itemsCount={workspaces.length}
        loadingCount={4}
        emptyMessage="No workspaces found."
        errorPrefix="Failed to load workspaces"
        onRetry={refetch}
      >
        {workspaces.map(({ id, name, picture }) => (
          <BrowseRow
            key={id}
            to={`/workspace/${id}`}
            name={name}
            icon={
              <FadeInImage
                src={failedIds.has(id) ? null : resolveWorkspacePictureUrl(picture)}
                fallback={<BriefcaseBusiness />}
                onError={() => setFailedIds((ids) => new Set(ids).add(id))}
              />
            }
          />
        ))}
      </BrowseListShell>
    </>
  );
}
