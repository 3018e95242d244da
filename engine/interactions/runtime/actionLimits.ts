import * as types from "../model/interactionTypes";
import { forFamily, type InteractionActionType } from "../model/interactionTypes";

const UNLIMITED = Number.POSITIVE_INFINITY;

/** How often each action may run for one act of the user. What only changes the scene may run in every frame. */
const RUNS_PER_ACT: Readonly<Record<InteractionActionType, number>> = {
  ...forFamily(types.InteractionObjectNodeActionType, UNLIMITED),
  ...forFamily(types.InteractionAnimationActionType, UNLIMITED),
  ...forFamily(types.InteractionTextureAnimationActionType, UNLIMITED),
  ...forFamily(types.InteractionSoundActionType, UNLIMITED),
  ...forFamily(types.InteractionTransformationStateActionType, UNLIMITED),
  ...forFamily(types.InteractionLookAtActionType, UNLIMITED),
  ...forFamily(types.InteractionCamerasActionType, UNLIMITED),
  ...forFamily(types.InteractionObjectSwitcherActionType, UNLIMITED),
  ...forFamily(types.InteractionMaterialSwitcherActionType, UNLIMITED),
  ...forFamily(types.InteractionHighlightActionType, UNLIMITED),
  ...forFamily(types.InteractionInteractionActionType, UNLIMITED),
  ...forFamily(types.InteractionEventActionType, UNLIMITED),
  ...forFamily(types.InteractionVariableActionType, UNLIMITED),
  ...forFamily(types.InteractionLinkActionType, 1),
  ENTER_XR: 1,
  EXIT_XR: UNLIMITED,
  ENTER_AR: 1,
  // One click may save the views of several cameras, or ask for the images of several materials.
  TAKE_SCREENSHOT: 100,
  UPLOAD_IMAGE: 10,
};

/**
 * Keeps a project from opening pages, saving files, writing to the clipboard and the like on its own. Such actions
 * follow an act of the user; before the first one, each kind may run once.
 */
export class ActionLimits {
  private readonly runs = new Map<InteractionActionType, number>();
  private hasUserActed = false;
  /** Set for a viewer that is part of another page. */
  isInPage = false;

  /** The user has clicked or begun a drag, or the embedding page acts for them. */
  renew(): void {
    this.hasUserActed = true;
    this.runs.clear();
  }

  /** A scene starts. */
  reset(): void {
    this.hasUserActed = false;
    this.runs.clear();
  }

  /** A project may leave a page of its own, but another one only after an act of the user. */
  mayReplacePage(): boolean {
    if (this.hasUserActed || !this.isInPage) return true;
    console.warn("[interactions] the page around the viewer stays until the user's next click");
    return false;
  }

  /** Counts a run of an action, and returns whether it may happen. */
  admit(type: InteractionActionType): boolean {
    const perAct = RUNS_PER_ACT[type];
    if (perAct === UNLIMITED) return true;
    const limit = this.hasUserActed ? perAct : 1;
    const runs = (this.runs.get(type) ?? 0) + 1;
    this.runs.set(type, runs);
    if (runs === limit + 1) console.warn(`[interactions] ${type} waits for the user's next click`);
    return runs <= limit;
  }
}
