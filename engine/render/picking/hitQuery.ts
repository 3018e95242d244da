import type { LibraryObject } from "../../core/model/libraryObject";
import type { Camera } from "../../scene/cameras/camera";
import type { Selectable } from "../../scene/handles/selectable";
import type { Plugin } from "../../scene/plugin/plugin";
import type { RenderCollector } from "../../scene/sceneServices";
import type { Selection } from "../../scene/selection/selection";
import type { SelectionMask } from "../../scene/selection/selectionMask";
import type { Viewport } from "../viewport";

/** What picking needs of a gizmo. */
export interface PickableGizmo {
  collectRenderTasks(scene: RenderCollector, camera: Camera, excluded: Selection | null): void;
  getSelectableByIndex(index: number): Selectable | null | undefined;
}

/** A set of objects, or a map with them as its keys. */
export interface ObjectKeys {
  keys(): Iterable<Plugin>;
}

/** In device pixels of the canvas, from its lower left corner. */
export interface Pointer {
  readonly x: number;
  readonly y: number;
  readonly viewport: Viewport;
}

/** The argument of the selector's `hit`. What is missing is off or empty. */
export interface HitQuery extends Pointer {
  /** What can be hit. Object queries take them for roots of the scene. */
  readonly objects: ObjectKeys;
  getObjectById(id: string): Plugin | null | undefined;
  readonly synchronous?: boolean;
  /** By default, all but the points of splat clouds. */
  readonly mask?: SelectionMask;
  readonly gizmo?: PickableGizmo | null;
  readonly activeObject?: Plugin | null;
  /** What is selected now. */
  readonly selection?: Selection;
  /** Vertices, edges, faces and handles that a query for such elements doesn't return. */
  readonly excluded?: Selection | null;
  readonly deepSelect?: boolean;
  readonly selectableObjects?: ReadonlySet<LibraryObject>;
  readonly renderModeActive?: boolean;
  readonly ignoreLocks?: boolean;
}
