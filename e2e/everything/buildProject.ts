/*
 * Assembles the project as a wall of square cells that an orthographic camera sees from the front.
 * The library first gets its data and settings, then the cameras and two groups; the exhibits
 * follow, since they are created from this library and the stage also needs the gallery and the
 * close-up camera. `mount` measures each exhibit, scales it to its cell and places it by its
 * index, and the names are collected in that same order. Lighting and light maps come last, when
 * the materials exist.
 */
import { Box3, Vector3 } from "../../engine/core/math";
import { toDeg } from "../../engine/core/math/mathHelpers";
import { DataSet } from "../../engine/expressions/dataSet";
import type { SceneLibrary } from "../../engine/library/sceneLibrary";
import { RendererPixelScale } from "../../engine/library/settings/twoRendererSettings";
import type { TestProject } from "../../engine/loading/testing/testProject";
import { BackgroundType } from "../../engine/materials/environment/bgOptions";
import { MaterialPBR } from "../../engine/materials/materialPbr";
import { Camera } from "../../engine/scene/cameras/camera";
import { CameraType } from "../../engine/scene/cameras/cameraSettings";
import { DirectionalLight } from "../../engine/scene/lights/directionalLight";
import type { Plugin } from "../../engine/scene/plugin/plugin";
import { vector } from "../../sampleProjects/kit/curves";
import { aim, at, group, UP } from "../../sampleProjects/kit/objects";
import { Sample } from "../../sampleProjects/kit/sample";
import { createEnvironment } from "../../sampleProjects/kit/studio";
import { createExhibits } from "./exhibits";
import { CELL, COLUMNS, ROWS } from "./grid";
import { createStage } from "./stage";

const DISTANCE = 3000;

/** Turns an exhibit so that three of its sides show, and fits it into its cell. */
async function mount(
  library: SceneLibrary,
  parent: Plugin,
  name: string,
  exhibit: Plugin,
  index: number,
): Promise<void> {
  exhibit.setName(name);
  const turned = at(group("Tilt", at(group("Turn", exhibit), [0, 0, 0], [0, 0, -25])), [0, 0, 0], [35, 0, 0]);
  const cell = group(`Cell of ${name}`, turned);
  library.add(cell, null, true, null, parent); // formulas have their values in the scene only
  // The bounds are right only once all parts are ready, so this wait has to come before measuring.
  await Promise.all(exhibit.getChildrenAndThisRecursive().map((object) => object.waitTillReady()));
  const bounds = turned.getBBox(new Box3(), turned.getMatrix());
  const { x: width, z: height } = bounds.getSize(new Vector3());
  // Centres the exhibit on the origin of its cell. Only x and z count for the size, as the front
  // camera looks along y.
  turned.setPosition(bounds.getCenter(new Vector3()).negate());
  const [column, row] = [index % COLUMNS, Math.floor(index / COLUMNS)];
  // With 10 columns, index 12 is column 2 in row 1, and its x is -2.5 cells. Rows count downwards
  // from the top, so row 0 has the largest z.
  at(cell, [(column + 0.5 - COLUMNS / 2) * CELL, 0, (ROWS - row - 0.5) * CELL]);
  cell.setScale(new Vector3().setScalar((0.85 * CELL) / Math.max(width, height)));
}

function createCamera(name: string, height: number): Camera {
  const camera = new Camera();
  camera.setName(name);
  camera.setView(vector([0, -DISTANCE, height]), vector([0, 0, height]), UP);
  return camera;
}

function light({ library }: Sample): void {
  const { background, twoRendererSettings: effects } = library.rendererSettings;
  background.type = BackgroundType.COLOR;
  background.backgroundColorInput = "#f4f4f4";
  background.hdrOptions.hdrImage = createEnvironment("warehouse", 64);
  background.hdrOptions.intensityInput = "50";
  background.hdrOptions.shadow.casting = false;
  effects.renderSettings.pixelScale = RendererPixelScale.NATIVE;
  for (const effect of [effects.pcssSettings, effects.ssaoSettings, effects.ssrSettings])
    effect.enabled = false;

  const middle = vector([0, 0, (ROWS * CELL) / 2]);
  const sun = aim(new DirectionalLight(), vector([-300, -1000, 200]).add(middle), middle);
  sun.settings.intensityInput = "45";
  Object.assign(sun.settings.shadow, { casting: true, extent: vector([1200, 1200, 2400]) });
  library.add(sun);
}

/** Returns the project, and the name of the exhibit in each cell. */
export async function buildProject(): Promise<{ project: TestProject; cells: string[] }> {
  const sample = new Sample();
  const { project, library } = sample;
  library.projectInfo.setProjectInfo("Everything", [], "Every kind of node, trigger, condition and action");
  // The text among the exhibits looks up `lamp` in this table and so reads 40.
  library.dataSetLibrary.add(
    new DataSet(
      [
        ["chair", "lamp"],
        [12, 40],
      ],
      2,
      "prices",
    ),
  );
  const { webxrSettings, arSettings } = library.zintaraSettings;
  webxrSettings.enabled = true;
  for (const { buttonSettings } of [webxrSettings, arSettings]) buttonSettings.visible = false; // the panel has its own

  // The field of view set below is the angle that the wall's height spans from DISTANCE, so the
  // wall fits the view whatever that distance is.
  const front = createCamera("Front", (ROWS * CELL) / 2);
  front.setCameraType(CameraType.ORTHOGRAPHIC);
  // The viewer derives the size of an orthographic view from the field of view.
  front.setPerspectiveFOVInput(String(toDeg(2 * Math.atan((ROWS * CELL) / 2 / DISTANCE))));
  front.setAspect(COLUMNS / ROWS);
  const closeUp = createCamera("Close-up", CELL);
  closeUp.setPerspectiveFOVInput("40");
  closeUp.setAspect(1);
  [project.camera, project.attachedCamera] = [front.clone(), front];

  const [gallery, stage] = [group("Gallery"), group("Stage")];
  sample.add(front, closeUp, gallery, stage);
  const cells: string[] = [];
  for (const [parent, exhibits] of [
    [gallery, await createExhibits(library)],
    [stage, await createStage(sample, gallery, closeUp)],
  ] as const) {
    // `push` returns the new length, so the first name gets index 0. The stage continues the
    // numbers of the gallery.
    for (const [name, exhibit] of Object.entries(exhibits))
      await mount(library, parent, name, exhibit, cells.push(name) - 1);
  }
  // A cell beyond the last row would lie below z 0, out of the front camera's sight.
  if (cells.length > COLUMNS * ROWS) throw new Error("The wall is full: its grid needs another row");
  light(sample);
  // Turns light maps on for just those materials that have a texture for them.
  for (const material of library.materials.getAll())
    if (material instanceof MaterialPBR) material.lightmapEnabled = Boolean(material.lightmapConfig.texture);
  await Promise.all([
    library.textures.awaitTextureLoad(),
    library.rendererSettings.background.hdrOptions.hdrImage?.load(),
  ]);
  return { project, cells };
}
