import { sceneObjects } from "../../../core/model/sceneObjects";
import type { SceneLibrary } from "../../../library/sceneLibrary";
import type { Viewport } from "../../../render/viewport";
import type { ObjectSwitcher } from "../../../scene/groups/objectSwitcher";
import type { Customizer } from "../../model/widgets/customizer";
import type { CUSTOMIZER_MODE } from "../customizerMode";
import type { CustomizersController } from "../customizersController";

/** What differs between the operation modes of the customizers. */
export abstract class ModeCallbacks {
  abstract readonly type: CUSTOMIZER_MODE;

  constructor(
    protected readonly customizersController: CustomizersController,
    protected readonly library: SceneLibrary,
  ) {}

  /** The mode begins. */
  init(): void {
    // Setting the active variant again gets it ready to be shown, and emits nothing.
    for (const switcher of this.library.getAllRecursive(sceneObjects.OBJECT_SWITCHER) as ObjectSwitcher[])
      switcher.setActiveChildId(switcher.getActiveChildId());
  }

  /** The mode ends. */
  abstract dispose(): void;

  onPreRender(_viewport?: Viewport): void {}

  isCustomizerVisible(customizer: Customizer): boolean {
    return customizer.isEffectivelyVisible();
  }
}
