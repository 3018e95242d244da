import { isAbort } from "../../core/async/abort";
import { Listeners } from "../../core/listeners";
import type { App } from "../app";
import { bindXRHands } from "./bindXRHands";
import { bindXRTouch } from "./bindXRTouch";
import { WebXRManager } from "./webXRManager";
import { XRFrameRenderer } from "./xrFrameRenderer";

/** The page needs a moment to lay the viewer out again. */
const RESIZE_DELAY_MS = 100;

/** Moves an element to the start of a host, and returns the function that puts it back. */
function lend(element: HTMLElement, host: HTMLElement): () => void {
  const place = new Comment();
  element.replaceWith(place);
  host.prepend(element);
  return () => place.replaceWith(element);
}

/** Hands the viewer over to a session. Removing the connections takes it back. */
function enterSession(app: App, xr: WebXRManager, connections: Listeners): void {
  const { ui, renderer, library } = app;
  const setActive = (isActive: boolean) => {
    renderer.isInXR = isActive;
    library.updateObjectListsForRenderer(); // the ground plane comes and goes
    ui.getDockedWrapper().setXrMode(isActive);
    ui.webxrUI.setInXR(isActive);
    if (isActive) return;
    app.hotspotBindings?.clearXRView();
    app.customizersController.getFuiController().clearXRView();
  };
  setActive(true);
  connections.add(() => setActive(false));
  // Markers and floating panels are placed on the whole screen now, whatever is docked.
  for (const wrapper of [ui.getHotspotsWrapper(), ui.getPopupWrapper(), ui.getDockedWrapper()])
    connections.add(lend(wrapper.element(), ui.webxrUI.webxrOverlay));
  xr.models.loadXRModels();
  bindXRHands(app, xr, connections);
  bindXRTouch(app, xr, connections);
}

function bindMessages({ ui, connections }: App, xr: WebXRManager): void {
  const { xrUIMessage: aim, xrUIMessageTapToPlace: place } = ui.webxrUI;
  xr.models.loadMessagesAndSound(aim.getSVGElement(), place.getSVGElement());
  connections.connect(xr.sigNoPlacementHit, (hasNoHit) => {
    aim.setVisible(hasNoHit && !xr.isScenePlaced());
    place.setVisible(!hasNoHit && !xr.isScenePlaced());
  });
  connections.connect(xr.sigObjectPlaced, (isPlaced) => place.setVisible(!isPlaced));
  connections.connect(xr.sigSessionChanged, (isActive) => {
    if (isActive && xr.isScenePlaced()) for (const message of [aim, place]) message.setVisible(false);
  });
}

function playStartupSound({ models: { startupSound } }: WebXRManager): void {
  if (!startupSound) {
    console.log("no startup audio");
    return;
  }
  startupSound
    .generateAudio()
    .catch((error) => console.warn("The XR start sound could not be played", error));
  startupSound.resume();
}

/** Builds the viewer's XR manager and connects it, for the viewer's life. `isEnabled` is called at each request. */
export function bindXR(app: App, system: XRSystem, isEnabled: () => boolean): WebXRManager {
  const { ui, renderer, library, connections } = app;
  const xr = new WebXRManager(system, library);
  const session = new Listeners();
  let frames: XRFrameRenderer | null = null;
  let resizeTimer: ReturnType<typeof setTimeout> | undefined;

  const request = (shouldRun: boolean) => {
    if (!shouldRun) return xr.sessionEnd();
    if (!isEnabled()) return;
    ui.removeInteractionPrompt();
    xr.sessionStart({
      isAR: renderer.xrSupport.supportedAR,
      gl: renderer.gl as WebGL2RenderingContext, // nothing is supported without it
      domOverlayRoot: ui.webxrUI.webxrOverlay,
      renderFrame: (frame) => frames?.render(frame),
    }).catch((error) => isAbort(error) || console.warn("The XR session could not be started", error));
  };
  connections.connect(library.interactions.sigXRSessionRequest, request);
  connections.connect(ui.webxrUI.sigState, ({ action }) => {
    playStartupSound(xr);
    request(action === "open");
  });

  connections.connect(xr.sigSessionChanged, (isActive) => {
    session.removeAll();
    frames = isActive ? new XRFrameRenderer(renderer, xr, session) : null;
    if (isActive) enterSession(app, xr, session);
    app.interactionsController.applyInteractionsOnXRSessionChange(isActive);
    clearTimeout(resizeTimer);
    resizeTimer = setTimeout(() => renderer.requestRender(), RESIZE_DELAY_MS);
  });
  connections.connect(xr.sigRequestUIVisibility, (isVisible) => {
    app.hotspotBindings?.setXRVisibility(isVisible);
    ui.getPopupWrapper().setVisible(isVisible, true);
  });
  // The session's framebuffer is gone for good, also when the context comes back.
  connections.connect(renderer.sigContextLost, (isLost) => isLost && xr.sessionEnd());
  bindMessages(app, xr);
  connections.add(() => {
    xr.sessionEnd();
    session.removeAll();
    clearTimeout(resizeTimer);
    xr.models.startupSound?.stop();
  });
  return xr;
}
