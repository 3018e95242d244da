import type { Content, StoredNode } from "../state/storedProject";
import { namedId } from "./namedId";
import { readScene } from "./scenes";
import { environmentNode, STOCK_ENVIRONMENTS } from "./stockEnvironments";

/** That of a sample which is seen a little from above, without its limits. */
function readCamera(): StoredNode {
  const { scene, nodes } = readScene("loungeChair", (hash) => hash) as unknown as Content;
  const { orbitSettings } = scene.settings as { orbitSettings: { mainCameraIdx: number } };
  const cameraId = (scene.nodeDependencies as string[])[orbitSettings.mainCameraIdx];
  const [camera] = nodes.filter(({ id }) => id === cameraId);
  const data = camera.data as { settings: { settingsPreviewControls: object }[] };
  const [settings] = data.settings;
  const settingsPreviewControls = { ...settings.settingsPreviewControls, enabled: false };
  return { ...camera, data: { ...data, settings: [{ ...settings, settingsPreviewControls }] } };
}

/** The background is grey enough to show the shape of a white model. */
function createEnvironment(): StoredNode {
  const [studio] = STOCK_ENVIRONMENTS;
  const node = environmentNode(studio, namedId("upload stage environment"), studio.binary.hash);
  const data = { ...node.data, background: { type: "color", color: "#dfe2e8" } };
  return { ...node, data, libraryItem: false };
}

/** The scene in which the preview page shows a dropped model. */
export function readUploadStage(): Content {
  const nodes = [readCamera(), createEnvironment()];
  const nodeDependencies = nodes.map(({ id }) => id);
  const settings = { orbitSettings: { mainCameraIdx: 0 } };
  return { scene: { type: "SCENE", childrenDependencyIndices: [], nodeDependencies, settings }, nodes };
}
