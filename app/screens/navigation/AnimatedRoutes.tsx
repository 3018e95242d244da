/*
 * Maps paths to screens and animates between two outer pages, the layout and the viewer. The lists
 * share one key, so moving among them keeps the layout mounted and leaves their transitions to its
 * outlet. Unknown paths are replaced by the start page.
 */
import { Navigate, Route, Routes, useLocation } from "react-router";
import { ProjectViewer } from "../../viewer/ProjectViewer";
import { FolderList } from "../browse/FolderList";
import { ProjectList } from "../browse/ProjectList";
import { WorkspaceList } from "../browse/WorkspaceList";
import { DownloadsList } from "../downloads/DownloadsList";
import { Layout } from "../layout/Layout";
import { useNarrowLayout } from "../layout/useNarrowLayout";
import { useStartRoute } from "../start/useStartRoute";
import styles from "./AnimatedRoutes.module.css";
import { SlidingPages } from "./SlidingPages";

export function AnimatedRoutes() {
  const isNarrow = useNarrowLayout();
  const location = useLocation();
  useStartRoute(isNarrow);

  // The location is passed explicitly because SlidingPages keeps the old element while it slides
  // away. Reading the current location instead, the leaving page would switch to the new route in
  // mid-slide.
  const routes = (
    <Routes location={location}>
      <Route element={<Layout />}>
        <Route path="/" element={<WorkspaceList />} />
        <Route path="/workspace/:workspaceId" element={<FolderList />} />
        <Route path="/workspace/:workspaceId/folder/:folderId" element={<ProjectList />} />
        <Route path="/downloads" element={<DownloadsList />} />
      </Route>
      <Route path="/viewer/:projectId" element={<ProjectViewer />} />
      <Route path="*" element={<Navigate to="/" replace />} />
    </Routes>
  );
  // Both layouts have the same tree: another one would restart an open project whenever the width crosses over.
  return (
    <div className={styles.pages}>
      <SlidingPages
        pageKey={location.pathname.startsWith("/viewer/") ? "viewer" : "layout"}
        slides={isNarrow}
      >
        {routes}
      </SlidingPages>
    </div>
  );
}
