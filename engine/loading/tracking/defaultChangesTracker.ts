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

  protected override loCb(change: PluginChange): void {
    this.sigLibraryObjectChange.emit(change);
  }

  protected override loErrorCb(change: PluginError): void {
    this.sigLibraryObjectError.emit(change);
  }

  protected override materialCb(change: MaterialChange): void {
    this.sigMaterialObjectChange.emit(change);
  }

  protected override uiCb(change: UIChange): void {
    this.sigUserInterfaceChange.emit(change);
  }

  protected override animationCb(change: ChangeOf<Animation>): void {
    this.sigAnimationObjectChange.emit(change);
  }

  protected override interactionCb(change: ChangeOf<Interaction>): void {
    this.sigInteractionChange.emit(change);
  }

  protected override pluginSelectionCb(change: ChangeOf<PluginSelection>): void {
    this.sigPluginSelectionChange.emit(change);
  }

  protected override transformationStateCb(change: ChangeOf<TransformationState>): void {
    this.sigTransformationStateChange.emit(change);
  }

  protected override geometryUV1DataCb(change: ChangeOf<GeometryUV1Data>): void {
    this.sigGeometryUV1DataChange.emit(change);
  }

  protected override qeltEventCb(change: ChangeOf<QeltEvent>): void {
    this.sigQeltEventChange.emit(change);
  }

  protected override variableCb(change: ChangeOf<Variable>): void {
    this.sigVariableChange.emit(change);
    this.sigExpressionRefChange.emit();
  }

  protected override dataSetCb(change: ChangeOf<DataSet>): void {
    this.sigDataSetChange.emit(change);
    this.sigExpressionRefChange.emit();
  }
}
