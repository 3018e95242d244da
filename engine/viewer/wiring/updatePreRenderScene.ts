/*
 * Prepares every view on the renderer's pre-render signal. Pending actions, animations and
 * transformations run first, then the camera is brought up to date, and look-at objects turn
 * towards it. Only then are the render tasks collected, so that they hold this view's positions.
 * Animated textures advance last, from a list that is kept between frames and dropped when a
 * change could affect which of them are in use.
 */
import { Matrix4 } from "../../core/math";
import { getWorldPosition } from "../../interactions/objectLists";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { MaterialPBR } from "../../materials/materialPbr";
import type { ReflectionSelection } from "../../scene/sceneServices";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { Selection } from "../../scene/selection/selection";
import { AnimatedTexture } from "../../textures/animated/animatedTexture";
import type { XRView } from "../../ui/customizers/placement/canvasProjection";
import type { App } from "../app";
import { adaptNearPlane } from "../controls/nearPlane";
import type { PreRenderEvent } from "../rendering/preRenderEvent";

/**
 * Both are shared by all frames, so nothing may write to them.
 */
const IDENTITY = new Matrix4();
const NOTHING = new Selection();

/** Before each view: advances all that moves with time, then collects the scene. */
export function updatePreRenderScene(app: App): void {
  const { library, renderer, connections } = app;
  const advanceTextures = createTextureStep(app);
  connections.connect(renderer.sigPreRender, (event) => {
    if (event.xrView) followXRView(app, event.xrView);
    advanceScene(app, event);
    collectScene(app, event);
    advanceTextures(event.deltaTime);
  });
  // Takes in the whole library, including materials that no object uses at the moment. The
  // signal's array is filled in place.
  connections.connect(renderer.sigPrecompileShaders, (materials) => {
    for (const material of library.materials.getAll())
      if (material instanceof MaterialPBR) materials.push(material);
  });
}

/** Markers and floating panels are placed by the XR view, until the session's end clears it. */
function followXRView({ hotspotBindings, customizersController }: App, view: XRView): void {
  const { viewMatrix, projectionMatrix, sceneTransformMatrix, viewport } = view;
  for (const overlay of [hotspotBindings, customizersController.getFuiController()])
    overlay?.updateXRView(viewMatrix, projectionMatrix, sceneTransformMatrix, viewport);
}

function advanceScene(
  { library, renderer, orbitControls, lastPointerCoordinates }: App,
  { deltaTime, xrView }: PreRenderEvent,
): void {
  // Actions come first, so that an animation or transformation they start can already advance in
  // this view.
  library.interactions.applyPendingActions(deltaTime);
  library.animations.applyAnimations(deltaTime);
  library.transformationStates.applyTransformations(deltaTime);

  // Fitted first, or the frame after a resize would show the former field of view.
  const { camera } = renderer.viewport;
  // Follows the transformations, so that a camera moved by them is copied from where it is now.
  const aspect = renderer.getCanvasAspect();
  orbitControls.setAspect(aspect);
  camera.copyWithParent(orbitControls.getCamera());
  camera.setAspect(aspect);

  // In XR the viewer's head takes the place of the camera. Its position is brought into the scene
  // by the inverse of the scene's transform: if that shifts the scene by 2 along x, a head at x =
  // 5 is at 3 in the scene. The clones keep the view's own vector and matrix unchanged.
  const { lookAtController } = library;
  const eye = xrView
    ? xrView.headPosition.clone().applyMatrix4(xrView.sceneTransformMatrix.clone().invert())
    : getWorldPosition(camera);
  lookAtController.setCameraAndCursor(
    eye,
    xrView?.viewMatrix ?? camera.getViewMatrix(),
    xrView?.projectionMatrix ?? camera.getProjectionMatrix(),
    lastPointerCoordinates,
    xrView?.sceneTransformMatrix,
  );
  // Needs the camera set just above, or objects would turn towards where it was in the previous
  // view.
  lookAtController.applyTransformations(deltaTime);
}

function collectScene({ library, renderer }: App, { renderScene, xrView }: PreRenderEvent): void {
  // The same camera that was updated while advancing the scene.
  const activeCamera = renderer.viewport.camera;
  renderScene.init({
    renderModeActive: true,
    disableShadows: xrView !== undefined,
    selection: NOTHING,
    activeObject: library.activeObject,
    activeCamera,
  });
  const reflecting = getReflectionFilter(library);
  for (const object of library.getObjectsToRender(NOTHING, !renderer.isInXR).keys())
    object.collectRenderTasks(renderScene, IDENTITY, reflecting);
  library.highlightController.createSelectionTasks(renderScene);
  // Must follow the collecting, since it works from the mesh tasks that the objects have added.
  adaptNearPlane(activeCamera, renderScene.renderMeshTasks);
}

/**
 * Gives null when reflections are not limited to a selection. A single object is wrapped so that
 * it answers `contains` like a selection does, matching nothing but itself.
 */
function getReflectionFilter(library: SceneLibrary): ReflectionSelection | null {
  if (!library.getSsrOnlySelection()) return null;
  const selection = library.getSsrSelection();
  return selection instanceof PluginSelection ? selection : { contains: (object) => object === selection };
}

/** Finding the textures in use walks the whole scene, so the result is kept until the scene changes. */
function createTextureStep({
  library,
  defaultChangesTracker: changes,
  connections,
}: App): (deltaTime: number) => void {
  const { textureAnimator } = library.textures;
  // Null means that the scene must be searched again.
  let inUse: { readonly shown: AnimatedTexture[]; readonly controlled: AnimatedTexture[] } | null = null;
  const forget = () => {
    inUse = null;
  };
  // Moving an object doesn't alter which textures it uses, and an animation may report it in every
  // frame, which would make keeping the result pointless.
  connections.connect(changes.sigLibraryObjectChange, ({ type }) => type === "TRANSFORM" || forget());
  // Changes of type APPEARANCE likewise keep the result.
  connections.connect(changes.sigMaterialObjectChange, ({ type }) => type === "APPEARANCE" || forget());
  connections.connect(changes.sigUserInterfaceChange, forget);
  connections.connect(changes.sigInteractionChange, forget);
  connections.connect(library.rendererSettings.background.sigChange, forget);
  connections.connect(library.textures.sigTextureAdded, forget);

  return (deltaTime) => {
    // Searched at the next view rather than at the change itself, so ten changes between two views
    // cost one walk.
    inUse ??= {
      shown: library.getAllUsedTextures(true).filter((texture) => texture instanceof AnimatedTexture),
      controlled: library.interactions.getAnimatedTexturesInUse(),
    };
    textureAnimator.updateUsedTextures(inUse.shown, inUse.controlled);
    textureAnimator.applyAnimations(deltaTime);
  };
}
