/*
 * Measures the script time of a frame with 400 objects, first on the canvas and then in a VR
 * session on a test headset. makeProject packs the scene into a file, and timeFrames loads it into
 * an app and collects the times of both phases in one list. The order counts: the headset is set
 * up before the app, and the list is emptied before the session is requested.
 */
import { Vector3 } from "../../engine/core/math";
import { TestProject } from "../../engine/loading/testing/testProject";
import { MaterialPBR } from "../../engine/materials/materialPbr";
import { BufferObject } from "../../engine/scene/meshes/bufferObject";
import { App, bindAll } from "../../engine/viewer/index";
import { TestHeadset } from "../../engine/viewer/xr/testing/testHeadset";
import { median } from "../support/median";
import { makeGeometry, makeTorus } from "../support/torus";

const SIDE = 20;
const FRAMES = 40;

async function makeProject(): Promise<File> {
  const project = new TestProject();
  // All 400 objects share this geometry, and each of the ten materials serves 40 of them.
  const geometry = makeGeometry(makeTorus(60));
  const materials = Array.from({ length: 10 }, () => new MaterialPBR());
  for (let i = 0; i < SIDE ** 2; i++) {
    const object = new BufferObject(geometry);
    object.setActiveMaterial(null, materials[i % materials.length]);
    // A wall at y = 30,000, straight ahead of the camera at the origin. It reaches from -9,000 to
    // 8,100 in x and z.
    object.setPosition(
      new Vector3(900 * ((i % SIDE) - SIDE / 2), 30_000, 900 * (Math.floor(i / SIDE) - SIDE / 2)),
    );
    project.add(object, `Torus ${i}`);
  }
  project.camera.setView(new Vector3(), new Vector3(0, 30_000, 0), new Vector3(0, 0, 1));
  project.library.zintaraSettings.webxrSettings.enabled = true;
  return new File([await project.pack()], "scene.qelt3");
}

/** The milliseconds of script in a frame of 400 objects: on the canvas, and in VR with two controllers. */
export async function timeFrames(): Promise<{ plain: number; stereo: number }> {
  const headset = new TestHeadset();
  document.body.style.cssText = "margin: 0; height: 100vh";
  const app = new App(document, null, undefined, { skipIdentity: true, deferLoad: true });
  // This promise never settles, so no default environment can arrive in the middle of the
  // measurement.
  app.envLoader.fetchDefaultEnvironment = () => new Promise(() => {});
  bindAll(app);
  await app.loadProject();
  await app.loadExternalProject({ files: await makeProject() });
  const { renderer } = app;
  const times: number[] = [];
  const measure = (frame: () => void) => {
    const start = performance.now();
    frame();
    times.push(performance.now() - start);
    renderer.gl.readPixels(0, 0, 1, 1, renderer.gl.RGBA, renderer.gl.UNSIGNED_BYTE, new Uint8Array(4)); // drains the queue
  };

  // From here on the frames are the ones that the loop below renders itself.
  renderer.loop.stop();
  renderer.requestRender();
  // Runs for at least 80 frames, and longer if app.xr isn't there yet, since the second phase
  // depends on it.
  while (times.length < 2 * FRAMES || !app.xr) {
    await new Promise(requestAnimationFrame);
    measure(() => renderer.render());
  }
  // splice empties the list for the next phase and returns what it held; of that the last 40
  // frames count, and the earlier ones warm up.
  const plain = median(times.splice(0).slice(-FRAMES));

  const { requestAnimationFrame: request } = XRSession.prototype;
  // Replaced before the session is requested, so that its frame callbacks pass through measure. It
  // has to be a function with its own this, which is the session that the original method is
  // called on.
  XRSession.prototype.requestAnimationFrame = function (callback) {
    return request.call(this, (time, frame) => measure(() => callback(time, frame)));
  };
  app.library.interactions.sigXRSessionRequest.emit(true);
  // The frames of the page only serve to check the list again; the times come from the callbacks
  // of the session.
  while (times.length < 2 * FRAMES) await new Promise(requestAnimationFrame);
  await headset.device.activeSession?.end();
  return { plain, stereo: median(times.slice(-FRAMES)) };
}
