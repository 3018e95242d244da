import { isAbort } from "../../core/async/abort";
import { InteractionDataHelper } from "../../interactions/interactionDataHelper";
import { BackgroundType } from "../../materials/environment/bgOptions";
import { CUSTOMIZER_TYPE, userInterfaceObjects } from "../../ui/model/vocabulary";
import type { App } from "../app";

/** The steps between loading a scene and showing it. */
export class SceneManager {
  constructor(
    private readonly app: Pick<App, "library" | "renderer" | "customizersController" | "whileAlive">,
  ) {}

  async initializeScene(): Promise<void> {
    try {
      await this.app.whileAlive(this.initTextures().then(() => this.initCustomizers()));
      this.initRenderer();
    } catch (error) {
      if (!isAbort(error)) console.error("Error initializing scene", error);
      throw error;
    }
  }

  /** Filters the environment image, where the scene shows it or is lit by it. */
  async cacheBackground(): Promise<void> {
    const { type, hdrOptions } = this.app.library.rendererSettings.background;
    const isUsed = hdrOptions.intensity !== 0 || type === BackgroundType.HDR_ENVIRONMENT;
    if (isUsed && hdrOptions.hdrImage) await this.app.renderer.cacheCubemap(hdrOptions.hdrImage, false);
  }

  /** Lets objects take the materials that interactions and switchers offer, and records the state that they return to. */
  prepareConfigurator({ keepTemporaryMaterials = false } = {}): void {
    const { library } = this.app;
    const materials = InteractionDataHelper.getMaterialsOfMaterialSwitcherActions(
      library.interactions.getAll(),
    );
    for (const object of library.getAllRecursive()) {
      if (keepTemporaryMaterials) object.addTemporaryMaterialsToList([...materials]);
      else object.setTemporaryMaterialList([...materials]);
    }
    for (const switcher of library.uiLibrary.getAllRecursive(userInterfaceObjects.MATERIAL_SWITCHER_DATA)) {
      library.uiLibrary.addTempMaterialsOfRefObject(switcher);
    }
    library.generateBaseStateMap(false);
  }

  /** Renders all customizers, then applies the requests that came before they existed. */
  async startCustomizers(): Promise<void> {
    const { customizersController: customizers } = this.app;
    customizers.init();
    await Promise.all(customizers.renderAllCustomizers());
    customizers.applyAllQueuingRequests();
  }

  private async initTextures(): Promise<void> {
    const { library, renderer, whileAlive } = this.app;
    library.textures.textureAnimator.canPlay();
    await whileAlive(
      Promise.all([
        this.cacheBackground().catch((error) => console.warn("The environment did not load:", error)),
        renderer.glRenderer?.ltcLoadPromise,
        library.textures.awaitTextureLoad(),
      ]),
    );
  }

  /** Docked customizers take room from the canvas, so they come before its first frame. */
  private async initCustomizers(): Promise<void> {
    const { customizersController: customizers } = this.app;
    customizers.init();
    await Promise.all(customizers.renderUIsOfType(CUSTOMIZER_TYPE.DOCKED));
  }

  private initRenderer(): void {
    const { renderer } = this.app;
    renderer.autoResize();
    renderer.requestRender();
    renderer.startRenderLoop();
  }
}
