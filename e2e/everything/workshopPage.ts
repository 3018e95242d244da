/** Runs in a page of the platform: builds the project, saves it there, and reads its exports with other people's readers. */

import { unzipSync } from "fflate";
import { adoptPageHosts } from "../../app/webPages/adoptPageHosts";
import { Access, VIEW_SAVE_STRATEGY } from "../../engine/api/enums";
import { mutateField } from "../../engine/api/graphql/rootFields";
import { saveProject } from "../../engine/api/saving/saveProject";
import { NamedBlob } from "../../engine/core/files/files";
import { AppContext } from "../../engine/core/settings/appContext";
import {
  countUsdTriangles,
  flattenUsd,
  measureModel,
  readWithThree,
} from "../../engine/export/testing/independentReaders";
import { type Measures, measureScene, validateGltf } from "../../engine/export/testing/testExport";
import { writeProjectView } from "../../engine/preview/projectUpdates";
import { readTestFile } from "../../engine/textures/testing/testFile";
import { buildProject } from "./buildProject";
import { retireNodes } from "./retiredNodes";

/**
 * Puts both corners of the box in one list: min [0, 0, 0] and max [1, 2, 3] become [0, 0, 0, 1, 2,
 * 3].
 */
const summarize = ({ triangles, bounds: { min, max } }: Measures) => ({
  triangles,
  bounds: [...min, ...max],
});

export async function publishProject(workspaceId: string, folderId: string) {
  adoptPageHosts();
  new AppContext({ origin: location.origin, assetsPath: `${location.origin}/zintara/assets` });
  const { project, cells } = await buildProject();
  const projectId = project.library.projectInfo.getModelUuidAsSaved();
  const thumbnail = { blob: await readTestFile("quadrants.png", "image/png") };
  // The nodes pass through `retireNodes` before they are sent. The first root node is what gets
  // saved, and `originalProjectId` ties it to the project in both saves.
  const save = async (publish: boolean) => {
    const nodesToSave = await project.save({ authorId: workspaceId, thumbnail, publish, subset: publish });
    retireNodes(nodesToSave);
    const viewSaveStrategy = VIEW_SAVE_STRATEGY.CREATE_PUBLIC;
    return saveProject({
      projectId: nodesToSave.rootNodes[0],
      originalProjectId: projectId,
      folderId,
      nodesToSave,
      viewSaveStrategy,
    });
  };
  // The plain save comes first, so that the project is there when its published form is saved.
  // Only the second result is kept, for `updateProject` to attach to the project below.
  await save(false);
  const published = [await save(true)];
  await writeProjectView(projectId, {
    access: Access.VIEWONLY,
    ar: { enabled: true, enabled_visible: true },
  });
  await mutateField("updateProject", [{ id: projectId, published }, { id: true }], undefined);
  return {
    projectId,
    cells,
    problems: project.problems.map(({ message }) => message),
    model: summarize(measureScene(project)),
  };
}

async function flattenWithoutImages(files: readonly NamedBlob[]): Promise<NamedBlob> {
  const { blob, name } = await flattenUsd(files);
  return new NamedBlob(new Blob([(await blob.text()).replace(/asset inputs:file.*/g, "")]), name);
}

/** Takes the URL of a model file, or of a ZIP file with a model and its companions. */
export async function readExport(url: string) {
  const blob = await (await fetch(url)).blob();
  // Packed files keep their names from the ZIP file. Otherwise the URL serves as the name, so that
  // the extension can be tested below in both cases.
  const files = url.endsWith(".zip")
    ? Object.entries(unzipSync(new Uint8Array(await blob.arrayBuffer()))).map(
        ([name, bytes]) => new NamedBlob(new Blob([bytes as BlobPart]), name),
      )
    : [new NamedBlob(blob, url)];
  const isUsd = url.endsWith(".usdz");
  const model = summarize(
    measureModel(await readWithThree(isUsd ? [await flattenWithoutImages(files)] : files)),
  );
  // The count from the exported files replaces the one from the flattened copy, which supplies
  // just the bounds.
  if (isUsd) model.triangles = await countUsdTriangles(files);
  // The first file's name decides: a .glb or .gltf file is validated together with its companions,
  // and other formats report no faults.
  return { ...model, faults: /\.gl(b|tf)$/.test(files[0].name) ? await validateGltf(files) : [] };
}
