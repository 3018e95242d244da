import type { LibraryObject } from "../core/model/libraryObject";
import { Signal } from "../core/signal";
import type { MaterialPBR } from "../materials/materialPbr";
import type { Plugin } from "../scene/plugin/plugin";
import { PluginSelection } from "../scene/selection/pluginSelection";
import type { DragTransforms } from "./drag/dragTransforms";
import { InteractionCollection } from "./interactionCollection";
import type { UploadData } from "./model/additionalData";
import type { ConditionChecker, Interaction } from "./model/interaction";
import type { InteractionAction } from "./model/interactionAction";
import type { InteractionTrigger, TriggerEvent } from "./model/interactionTrigger";
import { WhileTriggerPhase } from "./model/interactionTypes";
import type { ObjectTest, ReferenceData } from "./model/objectReference";
import { ActionLimits } from "./runtime/actionLimits";
import { ActionQueue, type Cause, type PendingAction } from "./runtime/actionQueue";
import { tryReplaceWhileTriggerActions } from "./runtime/actionReplacements";
import { applyAction } from "./runtime/applyAction";
import { InteractionActionHelper } from "./runtime/interactionActionHelper";
import { LinkActions } from "./runtime/linkActions";
import type * as requests from "./runtime/requests";
import { selectInteractions, type TriggerReport } from "./runtime/selectInteractions";
import { actionToUploadImage } from "./runtime/uploadAction";

const BY_INTERACTION: Cause = {
  triggerObject: null,
  customTransformations: null,
  triggerType: null,
  whileTriggerType: null,
};

/**
 * The interactions of a scene and their runtime. Trigger reports queue actions, and the frame step applies those that
 * are due. Actions reach the rest of the engine only through state fields and the request signals below.
 */
export class InteractionLibrary extends InteractionCollection {
  private readonly queue = new ActionQueue();
  readonly limits = new ActionLimits();
  readonly actionHelper = new InteractionActionHelper();
  readonly linkActions = new LinkActions(this);

  /** Emitted after every trigger report that was processed, and after every frame step that had work. */
  readonly sigPendingActions = this.queue.sigPendingActions;

  // Handled by the scene library
  readonly sigAnimationActionRequest = new Signal<requests.AnimationRequest>();
  readonly sigTextureAnimationActionRequest = new Signal<requests.TextureAnimationRequest>();
  readonly sigSoundActionRequest = new Signal<requests.SoundRequest>();
  readonly sigTransformStateRequest = new Signal<requests.TransformStateRequest>();
  readonly sigLookAtRequest = new Signal<requests.LookAtRequest>();
  readonly sigHighlightRequest = new Signal<requests.HighlightRequest>();
  readonly sigImgUploadActionRequest = new Signal<requests.UploadResult>();
  /** The listener fills in the link. */
  readonly sigGetDirectProjectLink = new Signal<{ link: string }>();
  /** The listener extends the query. */
  readonly sigOpenLinkAppendParams = new Signal<URL>();

  // Handled by the event dispatcher
  readonly sigActionTriggerInteractionRequest = new Signal<Interaction>();
  readonly sigTakeScreenshotRequest = new Signal<requests.ScreenshotRequest>();
  readonly sigGetShareableStateData = new Signal<requests.ShareableStateData>();
  readonly sigSendEventRequest = new Signal<requests.SendEventRequest>();
  readonly sigSetVariableRequest = new Signal<requests.SetVariableRequest>();

  // Handled by the viewer
  readonly sigCameraRequest = new Signal<requests.CameraRequest>();
  readonly sigUiActionRequest = new Signal<requests.UiRequest>();
  /** True enters a session, false leaves it. */
  readonly sigXRSessionRequest = new Signal<boolean>();
  readonly sigARSessionRequest = new Signal();
  readonly sigNeededAdditionalPopUp = new Signal<requests.PopupRequest>();
  /** A message for the user about a failed upload. */
  readonly sigDebug = new Signal<string>();

  /** Installed by an embedding page that supplies uploaded images itself. */
  imageUploadHandler:
    | ((materialName: string) => Promise<requests.PickedImage> | requests.PickedImage)
    | undefined;
  /** Installed by an app that opens links and picks files itself. */
  additionalPopupHandler: ((request: requests.PopupRequest) => void) | undefined;
  /** When set, the runtime is restricted to these items. */
  previewableData:
    | { readonly objects: ReadonlySet<unknown>; readonly interactions: ReadonlySet<Interaction> }
    | undefined;

  override clear(): void {
    super.clear();
    this.queue.clear();
    this.clearPreviewableData();
    this.resetSessionData();
  }

  /** Forgets what the switchers showed before, and what the user has done. */
  resetSessionData(): void {
    this.actionHelper.resetSessionData();
    this.limits.reset();
  }

  // Firing

  /** Queues the actions of the interactions that a report fires, and returns those; nothing when none could fire. */
  applyInteractionsByTrigger(report: TriggerReport, checker: ConditionChecker): Interaction[] | undefined {
    const { type, transforms = null, phase = WhileTriggerPhase.None } = report;
    if (type === "ON_CLICK" || (type === "WHILE_DRAGGING" && phase === WhileTriggerPhase.Start))
      this.limits.renew();
    if (this.previewableData?.interactions.size === 0 || this.entries.every(isDisabled)) return undefined;
    // Reported on every frame.
    if (type === "ON_UPDATE" && !this.hasUpdateInteractions()) return undefined;

    const candidates = this.entries.filter(
      (interaction) => !interaction.isDisabled() && interaction.hasTriggerOfType(type),
    );
    const queued: Interaction[] = [];
    for (const [interaction, { triggerObject }] of selectInteractions(
      candidates,
      report,
      checker,
      this.isObjectValidCb(),
    )) {
      const cause = {
        triggerObject,
        customTransformations: transforms,
        triggerType: type,
        whileTriggerType: phase,
      };
      if (this.queue.add(interaction, cause)) queued.push(interaction);
    }
    this.sigPendingActions.emit();
    return queued;
  }

  /** Fires an interaction on behalf of another. There is no trigger object, so conditions on `SELF` fail. */
  applyInteraction(interaction: Interaction, checker: ConditionChecker): void {
    if (
      interaction.isDisabled() ||
      this.queue.wasUsedInFrame(interaction) ||
      !interaction.meetsEveryCondition(checker)
    )
      return;
    this.queue.add(interaction, BY_INTERACTION);
    this.sigPendingActions.emit();
  }

  /** Looks at triggers only, and takes canvas triggers literally. */
  getInteractionsByTrigger(
    event: TriggerEvent,
    interactions: readonly Interaction[] = this.entries,
  ): { interaction: Interaction; triggersMet: InteractionTrigger[] }[] {
    return interactions
      .map((interaction) => ({ interaction, triggersMet: interaction.meetsTrigger(event) }))
      .filter(({ triggersMet }) => triggersMet.length > 0);
  }

  /** Whether anything listens to the report of every frame. */
  hasUpdateInteractions(): boolean {
    return this.entries.some(runsOnUpdate);
  }

  // Applying

  hasPendingActions(): boolean {
    return !this.queue.isEmpty();
  }

  /** Drops the pending actions. */
  interruptInteractions(): void {
    this.queue.clear();
  }

  /** Advances the pending actions by a frame of `deltaTime` milliseconds. */
  applyPendingActions(deltaTime: number): void {
    this.queue.advance(deltaTime / 1000, this.applyDueAction);
  }

  applyAction(
    action: InteractionAction,
    triggerObject?: Plugin | null,
    transforms: DragTransforms | null = null,
  ): void {
    if (!this.limits.admit(action.type)) return;
    applyAction({ library: this, action, triggerObject, transforms });
  }

  applyUploadImage(material: MaterialPBR, data: UploadData): Promise<void> {
    return actionToUploadImage(this, material, data);
  }

  private readonly applyDueAction = (entry: PendingAction): void => {
    if (!entry.action.isValid(this.isObjectValidCb())) return;
    const action = tryReplaceWhileTriggerActions(entry.triggerType, entry.action, entry.whileTriggerType);
    if (action !== null) this.applyAction(action, entry.triggerObject, entry.customTransformations);
  };

  // Previewing a part of the scene

  /** The interactions themselves and the selections they refer to count among the objects. */
  setPreviewableData(interactions: readonly Interaction[], objects: Iterable<LibraryObject>): void {
    const selections = interactions
      .flatMap((interaction) => interaction.getAllInteractedObjects())
      .filter((object) => object instanceof PluginSelection);
    this.previewableData = {
      objects: new Set([...objects, ...selections, ...interactions]),
      interactions: new Set(interactions),
    };
  }

  clearPreviewableData(): void {
    this.previewableData = undefined;
  }

  previewableDataContains(object: ReferenceData | undefined): boolean {
    return !object || (this.previewableData?.objects.has(object) ?? true);
  }

  isObjectValidCb(): ObjectTest | undefined {
    const objects = this.previewableData?.objects;
    return objects && ((object) => objects.has(object));
  }
}

function isDisabled(interaction: Interaction): boolean {
  return interaction.isDisabled();
}

function runsOnUpdate(interaction: Interaction): boolean {
  return !interaction.isDisabled() && interaction.hasTriggerOfType("ON_UPDATE");
}
