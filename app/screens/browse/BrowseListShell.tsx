/*
 * Picks one of several views for a list whose data the caller has loaded: offline notice,
 * placeholders, forbidden, error, empty or the items. The checks run in that order and the first
 * match wins, so being offline hides even loaded items. Independently of the view, an effect
 * announces the result count of a search.
 */
import { CircleAlert, Lock, SearchX } from "lucide-react";
import { type ReactNode, useEffect } from "react";
import { errorMessage } from "../../../shared/errorMessage";
import { ForbiddenError } from "../../lib/responseError";
import { Button } from "../../ui/controls/Button";
import { announce } from "../../ui/feedback/Announcer";
import { EmptyState } from "../../ui/feedback/EmptyState";
import { ItemList, ItemSkeletons } from "../lists/ItemList";
import { BrowseOfflineNotice } from "./BrowseOfflineNotice";

interface BrowseListShellProps {
  readonly look: "rows" | "tiles";
  readonly isOnline: boolean;
  readonly isLoading: boolean;
  readonly error: unknown;
  readonly itemsCount: number;
  /** The number of placeholders shown while loading. */
  readonly loadingCount: number;
  readonly emptyMessage: string;
  readonly errorPrefix: string;
  /** What the user searches for. */
  readonly query?: string;
  onRetry(): void;
  readonly children: ReactNode;
}

/** A list from the platform, or its offline, loading, error or empty state. */
export function BrowseListShell(props: BrowseListShellProps) {
  const { look, isOnline, isLoading, error, itemsCount, loadingCount, emptyMessage, errorPrefix } = props;
  const query = props.query?.trim();
  // Holds back the announcement until the count is settled; otherwise a running or failed search
  // could be announced as "0 results".
  const isFound = isOnline && !isLoading && !error;
  useEffect(() => {
    // One match for "chair" is announced as "1 result for chair". It is repeated only when the
    // query, the count or isFound changes.
    if (query && isFound) announce(`${itemsCount} ${itemsCount === 1 ? "result" : "results"} for ${query}`);
  }, [query, isFound, itemsCount]);

  if (!isOnline) return <BrowseOfflineNotice />;
  if (isLoading) return <ItemSkeletons look={look} count={loadingCount} />;
  // Must precede the general error case, which offers a retry; here the user is told to ask for
  // another role instead.
  if (error instanceof ForbiddenError) {
    return (
      <EmptyState icon={<Lock />} title="Your role doesn't include browsing this workspace.">
        You can open the project links that its members share with you. To see its folders, ask its owner for
        another role.
      </EmptyState>
    );
  }
  if (error) {
    const message = errorMessage(error);
    return (
      <EmptyState
        icon={<CircleAlert />}
        title={`${errorPrefix}: ${message}`}
        action={<Button onClick={props.onRetry}>Try again</Button>}
      />
    );
  }
  // Comes after the error checks because a failed load can also have a count of 0.
  if (itemsCount === 0) return <EmptyState icon={<SearchX />} title={emptyMessage} />;
  return <ItemList look={look}>{props.children}</ItemList>;
}
