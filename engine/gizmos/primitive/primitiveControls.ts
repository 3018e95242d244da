/*
 * Keeps size handles attached to the one primitive that is selected. A selection change leads to
 * changeActivePrimitive, which undoes the previous attachment and, for a supported kind, creates a
 * gizmo set with the matching handles. While attached, changes of the view, the settings or a
 * transform place the handles anew. Selection listeners are held apart from those of the
 * attachment, because they must outlast a change of primitive.
 */
import { Listeners } from "../../core/listeners";
import { sceneObjects } from "../../core/model/sceneObjects";
import type { Signal } from "../../core/signal";
import { PrimitivePluginBaseClass } from "../../objects/primitives/primitivePluginBaseClass";
import { PrimitiveSettingsChangeType } from "../../objects/primitives/primitiveSettings";
import type { Plugin, PluginChange } from "../../scene/plugin/plugin";
import type { Selection } from "../../scene/selection/selection";
import type { Gizmo } from "../gizmo";
import type { CameraProvider, HandleHost, PrimitiveGizmoSet } from "./primitiveGizmoSet";
import { BoxSizeHandles, PlaneSizeHandles } from "./rectangularHandles";
import {
  ConeSizeHandles,
  CylinderSizeHandles,
  PolyhedronRadiusHandles,
  SphereRadiusHandles,
  TorusSizeHandles,
  TubeSizeHandles,
} from "./roundHandles";

export interface ObjectChanges {
  readonly sigLibraryObjectChange: Signal<PluginChange>;
}

/** Each class takes the primitives of its row. */
const PLUGIN_CONTROLS: Readonly<
  Partial<Record<string, new (primitive: never, host: HandleHost) => PrimitiveGizmoSet>>
> = {
  [sceneObjects.PRIMITIVE_BOX]: BoxSizeHandles,
  [sceneObjects.PRIMITIVE_SPHERE]: SphereRadiusHandles,
  [sceneObjects.PRIMITIVE_POLYHEDRON]: PolyhedronRadiusHandles,
  [sceneObjects.PRIMITIVE_CONE]: ConeSizeHandles,
  [sceneObjects.PRIMITIVE_CYLINDER]: CylinderSizeHandles,
  [sceneObjects.PRIMITIVE_TUBE]: TubeSizeHandles,
  [sceneObjects.PRIMITIVE_TORUS]: TorusSizeHandles,
  [sceneObjects.SQUARE_PLANE]: PlaneSizeHandles,
};

/** Shows size handles while a single primitive is selected, and keeps them in place. */
export class PrimitiveControls {
  private plugin: Plugin | null = null;
  private pluginControls: PrimitiveGizmoSet | null = null;
  /**
   * Outlives the attached primitive, so handles made while hidden stay hidden.
   */
  private visible = true;
  private readonly selectionListeners = new Listeners();
  /** All that is undone when the primitive is let go. */
  private readonly attachment = new Listeners();

  constructor(
    private readonly cameraProvider: CameraProvider,
    private readonly changesTracker: ObjectChanges,
    private readonly gizmo: Gizmo,
    private readonly sigView?: Signal<unknown>,
  ) {}

  /**
   * Replaces an earlier binding. The direct call is needed because what is already selected sends
   * no change signal.
   */
  bindSelection(selection: Selection): void {
    this.selectionListeners.removeAll();
    this.selectionListeners.connect(selection.sigChange, () => this.attachOnSelection(selection));
    this.attachOnSelection(selection);
  }

  /**
   * Placement is skipped while hidden, so showing the handles must also bring their positions up
   * to date.
   */
  setVisible(visible = true): void {
    this.visible = visible;
    for (const handle of this.pluginControls?.handles.values() ?? []) handle.setVisible(visible);
    this.updateHandlesPositions();
  }

  /**
   * Choosing the same object again keeps its handles. An object that isn't a primitive is still
   * remembered, but gets no handles.
   */
  changeActivePrimitive(object: Plugin | null): void {
    if (object === this.plugin) return;
    this.attachment.removeAll();
    this.pluginControls = null;
    this.plugin = object;
    if (object instanceof PrimitivePluginBaseClass) this.attach(object);
  }

  dispose(): void {
    this.changeActivePrimitive(null);
    this.selectionListeners.removeAll();
  }

  private attachOnSelection(selection: Selection): void {
    // With exactly one object that object counts; with none or several, selection.object decides.
    this.changeActivePrimitive(
      selection.getObjects().size === 1 ? selection.getFirstAddedObject() : selection.object,
    );
  }

  private attach(primitive: PrimitivePluginBaseClass): void {
    const Controls = PLUGIN_CONTROLS[primitive.type];
    // A kind without a row in the table gets no gizmo set and no listeners, so nothing has to be
    // undone later.
    if (!Controls) return;
    const { gizmo, attachment, cameraProvider } = this;
    const gizmoSet = gizmo.createGizmoSet();
    gizmo.addSet(gizmoSet);
    attachment.add(() => gizmo.removeSet(gizmoSet));
    // The table's constructors take different primitive classes, so the compiler can't check this
    // pairing. It rests on the type key alone: a wrong row would show up at run time.
    this.pluginControls = new Controls(primitive as never, { gizmoSet, cameraProvider });
    // Applies the remembered visibility to the new handles and, if visible, places them for the
    // first time.
    this.setVisible(this.visible);

    attachment.connect(this.sigView, () => this.updateHandlesPositions());
    attachment.connect(primitive.settings.sigChange, ({ type }) => {
      // Decal settings are left out because they don't affect the size that the handles show.
      if (type !== PrimitiveSettingsChangeType.DECAL_SETTING) this.updateHandlesPositions();
    });
    attachment.connect(this.changesTracker.sigLibraryObjectChange, ({ type, self }) => {
      // Moving a parent moves the primitive too, so the changed object is looked for among the
      // primitive and its parents.
      if (type === "TRANSFORM" && primitive.findParentAndThis((object) => object === self))
        this.updateHandlesPositions();
    });
  }

  private updateHandlesPositions(): void {
    // Does nothing while hidden or without handles, which lets the listeners call it
    // unconditionally.
    if (this.visible) this.pluginControls?.updateHandlesPositions();
  }
}
