/*
 * Passes reported changes on to the signal of their kind without filtering by change type, so
 * additions and removals of bound items arrive there too. Most callbacks are fields made by
 * `emitOn`, which takes the signal object at once; the signals therefore have to be declared above
 * the callbacks. Variables and data sets also fire a second signal that carries no data, so code
 * that depends on either can listen in one place. While listening is paused, the base class drops
 * changes before they get here.
 */
import type { QeltEvent } from "../../core/model/qeltEvent";
import { Signal } from "../../core/signal";
import type { DataSet } from "../../expressions/dataSet";
import type { Variable } from "../../expressions/variable";
import type { Animation } from "../../interactions/animation/animation";
import type { Interaction } from "../../interactions/model/interaction";
import type { TransformationState } from "../../interactions/transitions/transformationState";
import type { GeometryUV1Data } from "../../library/collections/geometryUV1Data";
import type { MaterialChange } from "../../materials/materialInterface";
import type { PluginChange, PluginError } from "../../scene/plugin/plugin";
import type { PluginSelection } from "../../scene/selection/pluginSelection";
import type { UIChange } from "../../ui/model/userInterface";
import { type ChangeOf, LibraryChangeListener } from "./libraryChangeListener";

/** Emits the changes of a whole scene library, on one signal for each kind. */
export class DefaultChangesTracker extends LibraryChangeListener {
  readonly sigLibraryObjectChange = new Signal<PluginChange>();
  readonly sigLibraryObjectError = new Signal<PluginError>();
  readonly sigMaterialObjectChange = new Signal<MaterialChange>();
  readonly sigUserInterfaceChange = new Signal<UIChange>();
  readonly sigAnimationObjectChange = new Signal<ChangeOf<Animation>>();
  readonly sigInteractionChange = new Signal<ChangeOf<Interaction>>();
  readonly sigPluginSelectionChange = new Signal<ChangeOf<PluginSelection>>();
  readonly sigTransformationStateChange = new Signal<ChangeOf<TransformationState>>();
  readonly sigGeometryUV1DataChange = new Signal<ChangeOf<GeometryUV1Data>>();
  readonly sigQeltEventChange = new Signal<ChangeOf<QeltEvent>>();
  readonly sigVariableChange = new Signal<ChangeOf<Variable>>();
  readonly sigDataSetChange = new Signal<ChangeOf<DataSet>>();
  /** Something that expressions read by name has changed. */
  readonly sigExpressionRefChange = new Signal();

  protected override readonly loCb = emitOn(this.sigLibraryObjectChange);
  /**
   * Replaces the inherited handler, so errors are emitted here and no longer logged to the
   * console.
   */
  protected override readonly loErrorCb = emitOn(this.sigLibraryObjectError);
  protected override readonly uiCb = emitOn(this.sigUserInterfaceChange);
  protected override readonly materialCb = emitOn(this.sigMaterialObjectChange);
  protected override readonly animationCb = emitOn(this.sigAnimationObjectChange);
  protected override readonly interactionCb = emitOn(this.sigInteractionChange);
  protected override readonly pluginSelectionCb = emitOn(this.sigPluginSelectionChange);
  protected override readonly transformationStateCb = emitOn(this.sigTransformationStateChange);
  protected override readonly geometryUV1DataCb = emitOn(this.sigGeometryUV1DataChange);
  protected override readonly qeltEventCb = emitOn(this.sigQeltEventChange);

  /** Textures have no signal of their own. */
  protected override textureCb(): void {}

  /**
   * Runs for new values as well as for adding and removing, with no check of the type. Listeners
   * of the specific signal are called first.
   */
  protected override variableCb(change: ChangeOf<Variable>): void {
    this.sigVariableChange.emit(change);
    this.sigExpressionRefChange.emit();
  }

  protected override dataSetCb(change: ChangeOf<DataSet>): void {
    this.sigDataSetChange.emit(change);
    this.sigExpressionRefChange.emit();
  }
}

/**
 * Makes one function per signal; `void` drops whatever `emit` returns.
 */
function emitOn<Change>(signal: Signal<Change>) {
  return (change: Change): void => void signal.emit(change);
}
