/*
 * Measures how fast the engine writes GLB, USDZ and OBJ against the exporters of three. One torus
 * feeds both sides: it goes into a test project for ours, and its arrays are wrapped in a three
 * geometry for theirs. Each format is timed in turn and reported as a ratio, below 1 where ours is
 * faster, and as our own milliseconds.
 */
import { BufferAttribute, BufferGeometry, Mesh, MeshStandardMaterial, Scene } from "three";
import { GLTFExporter } from "three/examples/jsm/exporters/GLTFExporter.js";
import { OBJExporter } from "three/examples/jsm/exporters/OBJExporter.js";
import { USDZExporter } from "three/examples/jsm/exporters/USDZExporter.js";
import { mergeVertices } from "three/examples/jsm/utils/BufferGeometryUtils.js";
import { ExportGltfSettings, ExportSettings, ExportUSDZSettings } from "../engine/export/exportSettings";
import { exportScene } from "../engine/export/testing/testExport";
import { addMesh } from "../engine/export/testing/testScenes";
import { UV_TYPE } from "../engine/geometry/geometry";
import { TestProject } from "../engine/loading/testing/testProject";
import { compareTimes } from "./support/compareTimes";
import { makeGeometry, makeTorus } from "./support/torus";

const TRIANGLES = 1_000_000;

/** What three's glTF exporter needs of a page. */
class BlobReader {
  result: ArrayBuffer | undefined;
  onloadend = () => {};

  async readAsArrayBuffer(blob: Blob): Promise<void> {
    // The result has to be there before onloadend is called, since the handler takes no argument
    // and must read it from here. The await also leaves a caller time to set its handler just
    // after this call.
    this.result = await blob.arrayBuffer();
    this.onloadend();
  }
}

/**
 * Both sides write positions, normals and UVs of a smooth torus, and ours is the whole export from a scene library. For
 * USDZ and OBJ three gets the mesh welded beforehand, which spares it five of six vertices.
 */
export async function run(report: (name: string, value: string) => void): Promise<void> {
  // Has to come before the glTF exporter runs, as that creates a FileReader from the global scope.
  Object.assign(globalThis, { FileReader: BlobReader });
  const geometry = makeGeometry(makeTorus(TRIANGLES));
  // The normals must exist before the attributes below are made from them.
  geometry.computeSmoothNormals(60);
  const project = new TestProject();
  addMesh(project, "Torus", { geometry });

  // Without an index, every triangle has three corners of its own. The attributes wrap the
  // engine's arrays without copying them, so nothing may write to them.
  const corners = new BufferGeometry()
    .setAttribute("position", new BufferAttribute(geometry.vertices, 3))
    .setAttribute("normal", new BufferAttribute(geometry.normals!, 3))
    .setAttribute("uv", new BufferAttribute(geometry.uvs.get(UV_TYPE.TEXCOORD0)!, 2));
  const toScene = (shape: BufferGeometry) => new Scene().add(new Mesh(shape, new MeshStandardMaterial()));
  const welded = toScene(mergeVertices(corners));

  const withUVs = { exportOnlyUsedUVs: false };
  // The GLB task welds inside its function, so that welding counts in three's time, while the
  // other two reuse the finished scene. OBJExporter returns a string, and the Blob makes three pay
  // for encoding it as well.
  const writers: [ExportSettings, writeWithThree: () => unknown][] = [
    [
      new ExportGltfSettings("GLB", undefined, withUVs),
      () => new GLTFExporter().parseAsync(toScene(mergeVertices(corners)), { binary: true }),
    ],
    [new ExportUSDZSettings("USDZ", undefined, withUVs), () => new USDZExporter().parseAsync(welded)],
    [new ExportSettings("OBJ", withUVs), () => new Blob([new OBJExporter().parse(welded)])],
  ];
  for (const [settings, writeWithThree] of writers) {
    const [ours, theirs] = await compareTimes([() => exportScene(project, settings), writeWithThree], 2);
    report(`write ${settings.format} against three`, (ours / theirs).toFixed(2));
    report(`write ${settings.format}`, `${ours.toFixed(0)} ms`);
  }
}
