/** The sample projects in the form in which the platform stores saved ones. */
import type { Snapshot, StoredProject } from "../state/storedProject";
import { getBinary } from "./binaries";
import { namedId } from "./namedId";
import { type Project, WORKSPACES, type Workspace } from "./workspaces";

/**
 * Used for samples marked with `hasAr`; the others get a view in which AR is merely disabled.
 */
const AR_SETTINGS = {
  enabled: true,
  enabledVisible: true,
  language: "auto",
  scaling: true,
  sceneScale: 1,
  button: { image: "ar-button.svg", width: 160, alignment: "top_left", padding: 24, enableXr: true },
};

/**
 * The name of the archive that the library's project refers to as its scene.
 */
export const UPLOAD_STAGE = "uploadStage";

/** What every viewer may import. The engine knows the ids of the workspace, the folders and the project. */
export const SHARED_LIBRARY: Workspace = {
  id: "f2975ab8-0e43-4c6d-a3b1-84d61c5e09f7",
  name: "Orbiden library",
  picture: "northlight.svg",
  ordering: 0,
  folders: [
    {
      id: "3b1f7c52-9d64-4a0e-8c27-5e90a1d4f6b3",
      name: "Stock",
      ordering: 1,
      projects: [
        {
          id: "6c0d94e1-25ab-47f3-9e18-d7b2403a8f5c",
          name: "Upload stage",
          description: "",
          keywords: [],
          kavrelVersion: "4.6.2",
          updatedAt: "2026-01-01T00:00:00.000Z",
          scene: UPLOAD_STAGE,
          publications: 1,
        },
      ],
    },
    { id: "a84e02d9-71c5-4f38-b6da-0c3f92e7185b", name: "Outdoors", ordering: 2, projects: [] },
  ],
};

export const ALL_WORKSPACES = [...WORKSPACES, SHARED_LIBRARY];

/**
 * The same project and number give the same id at each start, so ids stay valid when the samples
 * are loaded anew.
 */
const publicationId = (projectId: string, number: number): string =>
  namedId(`${projectId} publication ${number}`);

/**
 * Publications are listed newest first. With 3 publications, the indexes 0, 1 and 2 give the
 * numbers 3, 2 and 1; with 0 the list is empty, which marks a draft.
 */
function toStored(sample: Project, folderId: string): StoredProject {
  // These four fields are taken out because the stored form expresses them differently: as
  // content, as a list of ids and as parts of the view. What remains, `deleted` included, is
  // copied unchanged.
  const { scene: content, publications, isPrivate, hasAr, ...project } = sample;
  return {
    ...project,
    folderId,
    createdAt: project.updatedAt,
    files: hasAr ? [{ purpose: "webxr_enter_button", urls: [getBinary("enter-xr.svg").hash] }] : [],
    credits: [],
    content,
    published: Array.from({ length: publications }, (_, i) => publicationId(project.id, publications - i)),
    view: { ar: hasAr ? AR_SETTINGS : { enabled: false }, ...(isPrivate && { restricted: true }) },
    history: [{ savedAt: project.updatedAt, content }],
  };
}

/**
 * Folders of the shared library are included, so its project is stored like those of the other
 * workspaces.
 */
const folders = ALL_WORKSPACES.flatMap((workspace) => workspace.folders);

export const SAMPLE_PROJECTS = folders.flatMap(({ id, projects }) =>
  projects.map((project) => toStored(project, id)),
);

/**
 * One snapshot for each publication id. The id after the spread replaces the project's own, which
 * is kept as `projectId`. All snapshots of a project have the same content: three publications
 * differ in their ids only.
 */
export const SAMPLE_SNAPSHOTS: readonly Snapshot[] = SAMPLE_PROJECTS.flatMap((project) =>
  project.published.map((id) => ({ ...project, id, projectId: project.id })),
);
