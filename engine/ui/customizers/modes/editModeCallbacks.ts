/*
 * Matches the visible popup and the temporary materials of objects to the current selection. The
 * selected elements are reduced to their distinct roots, and the material switchers below those
 * roots decide which objects get materials. Listeners on roots and switchers repeat that step when
 * a switcher is set, unset or refers to another object, and each run first undoes the one before.
 */
import { Listeners } from "../../../core/listeners";
import type { LibraryObject } from "../../../core/model/libraryObject";
import { flattenTrees } from "../../../library/treeNodes";
import { Selection } from "../../../scene/selection/selection";
import type { UIChange, UserInterface } from "../../model/userInterface";
import { UIChangeType } from "../../model/vocabulary";
import { Customizer } from "../../model/widgets/customizer";
import { MaterialSwitcherData } from "../../model/widgets/materialSwitcherData";
import { CUSTOMIZER_MODE } from "../customizerMode";
import { getMaterialHolders } from "../widgets/switcherChoices";
import { ModeCallbacks } from "./modeCallbacks";

function clearTemporaryMaterials(reference: LibraryObject | null): void {
  for (const object of getMaterialHolders(reference)) object.clearTemporaryMaterials();
}

/** An editor: the panel of the selected elements shows, and its objects can take all materials that it offers. */
export class EditModeCallbacks extends ModeCallbacks {
  readonly type = CUSTOMIZER_MODE.EDIT;
  private readonly selectedSet = new Selection();
  private roots: readonly UserInterface[] = [];
  /** Undoes `offerMaterials`. */
  private readonly offers = new Listeners();

  override init(): void {
    // Applies the stored selection before the base class starts.
    this.onSelectionChange(this.selectedSet);
    super.init();
  }

  /** The temporary materials stay, since a running scene needs them too. */
  dispose(): void {}

  override isCustomizerVisible(customizer: Customizer): boolean {
    return this.selectedSet.getUserInterfaces().has(customizer);
  }

  onSelectionChange(selection: Selection): void {
    // Elements of one tree share a root: two selected children of one customizer give a single
    // root, so its popup can show.
    this.roots = [...new Set([...selection.getUserInterfaces()].map((element) => element.getRootParent()))];
    this.offerMaterials();
    const [root, ...others] = this.roots;
    this.customizersController.hideAllPopups();
    // With several roots, or a root that is no customizer, all popups stay hidden.
    if (root instanceof Customizer && others.length === 0)
      this.customizersController.setVisiblePopupByCustomizer(root, true);
    // The call from init passes the stored set itself, which needs no copy.
    if (selection !== this.selectedSet) this.selectedSet.copy(selection);
  }

  /** Takes back the temporary materials of the former switchers, and sets those of the current ones. */
  private offerMaterials(): void {
    const { offers } = this;
    // Must come first: an object that stays referenced would otherwise lose the materials just
    // set.
    offers.removeAll();
    for (const root of this.roots) offers.connect(root.sigChange, this.onChildChange);
    for (const element of flattenTrees(this.roots)) {
      if (!(element instanceof MaterialSwitcherData)) continue;
      // Read now for the clean-up below, since by then the switcher may refer to another object.
      const reference = element.getReferenceObject();
      this.library.uiLibrary.addTempMaterialsOfRefObject(element);
      offers.connect(element.sigChange, this.onReferenceChange);
      offers.add(() => clearTemporaryMaterials(reference));
    }
  }

  /**
   * An arrow function, so that it keeps its instance when passed as a listener.
   */
  private readonly onChildChange = ({ type, data }: UIChange): void => {
    const isChildChange = type === UIChangeType.SET_CHILD || type === UIChangeType.UNSET_CHILD;
    if (isChildChange && data instanceof MaterialSwitcherData) this.offerMaterials();
  };

  private readonly onReferenceChange = ({ type }: UIChange): void => {
    if (type === UIChangeType.OBJECT_REFERENCE) this.offerMaterials();
  };
}
