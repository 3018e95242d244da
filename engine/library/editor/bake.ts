/*
 * Swaps each outermost bakable object for a baked copy of its tree. `bake` asks the object for its
 * computed tree, and a `Bakery` walks that tree, adding one scene object per node and carrying
 * over materials, animations, second UV sets and references. The originals stay in the scene until
 * all the trees are built, because their place, visibility and channels are read on the way. The
 * `Referrers` are shared by all bakeries of one call, and their `targets` shrink as references are
 * moved.
 */
import { ensureSuffix } from "../../core/files/fileNames";
import type { GeometryBake } from "../../core/model/geometryBake";
import { sceneObjects } from "../../core/model/sceneObjects";
import { type Recorder, runEdit } from "../../core/undoRedo";
import { pasteKeyframes } from "../../interactions/animation/keyframesMap";
import type { ClippingPlane } from "../../objects/clipping/clippingPlane";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { Plugin } from "../../scene/plugin/plugin";
import { setTransformFromMatrix } from "../../scene/plugin/pluginTransform";
import { GeometryUV1Data } from "../collections/geometryUV1Data";
import { getReferencedObjects, moveReferences, replaceClippingTargets } from "../edits/objectReferences";
import type { Place } from "../edits/treeEdits";
import { getClippingPlanes } from "../objectKinds";
import type { SceneLibrary } from "../sceneLibrary";
import { checkGeometry, describeObject } from "./meshEdits";

/** Replaces objects whose content is computed by plain meshes and groups. Returns the new roots. */
export function bake(
  library: SceneLibrary,
  objects: readonly Plugin[],
  undoredo: Recorder,
  respectVisibility: boolean,
): Plugin[] {
  const bakable = new Set(objects.filter((object) => object.isBakable()));
  const referrers = getReferrers(library);
  const roots = new Map<Plugin, Plugin>();
  for (const object of bakable) {
    // If A contains B and both are bakable, only A starts a bake; B is left to the bake of A.
    if (object.findParent((ancestor) => bakable.has(ancestor))) continue;
    const [tree] = object.getBakedBufferGeometries({ ignoreVisibility: !respectVisibility });
    // An object that yields no tree gets no entry in `roots`, so it is not removed below either.
    if (tree) roots.set(object, new Bakery(library, object, undoredo, referrers).build(tree));
  }
  // Has to come after the loop: `build` places each copy before its original and compares that
  // original with the switcher's active child.
  library.removeAll([...roots.keys()], undoredo);
  return [...roots.values()];
}

/** Gathered once, so that moving references doesn't walk the scene for each object. */
interface Referrers {
  readonly planes: readonly ClippingPlane[];
  /** The objects whose references have yet to move. */
  readonly targets: Set<unknown>;
}

/**
 * Membership in `targets` tells `addSubtree` whether an object is referred to at all, which spares
 * it the work for the others.
 */
function getReferrers(library: SceneLibrary): Referrers {
  const planes = getClippingPlanes(library.objects);
  const targets = new Set([
    ...Object.values(getReferencedObjects(library)).flatMap((objects) => [...objects]),
    ...planes.map(({ settings }) => settings.targetSelection),
    library.ssrSelection,
    library.getARSelection(),
  ]);
  return { planes, targets };
}

/** The object that a node was made from; null for a part of an object, such as a letter. */
function getOrigin(node: GeometryBake | null): Plugin | null {
  // A null node gives undefined here, which fails the `instanceof` test and ends up as null.
  return node?.originalLo instanceof Plugin ? node.originalLo : null;
}

/** Turns the baked tree of one object into scene objects. */
class Bakery {
  /**
   * Geometries already checked: ten nodes that share one geometry lead to one check.
   */
  private readonly checked = new Set<object>();

  constructor(
    private readonly library: SceneLibrary,
    private readonly baked: Plugin,
    private readonly undoredo: Recorder,
    private readonly referrers: Referrers,
  ) {}

  build(tree: GeometryBake): Plugin {
    const { baked, undoredo } = this;
    const { parent } = baked;
    // The root takes the animations of the baked object itself; descendants find their source
    // through `getAnimationSource`.
    const root = this.addSubtree(tree, { next: baked, parent }, baked);
    root.setName(ensureSuffix(tree.name, " - baked"));
    // A switcher that shows the original must show the copy instead, or its active child would
    // vanish with the removal in `bake`.
    if (parent instanceof ObjectSwitcher && parent.getActiveChild() === baked) {
      runEdit(
        undoredo,
        () => parent.setActiveChildId(root.databaseId),
        () => parent.setActiveChildId(baked.databaseId),
      );
    }
    return root;
  }

  /**
   * Works from parent to child: an object is in the scene before its children are added under it.
   */
  private addSubtree(node: GeometryBake, { next, parent }: Place, animated: Plugin | null): Plugin {
    const { library, undoredo } = this;
    const origin = getOrigin(node);
    const object = this.createObject(node);
    // Copies the map, so that setting an entry for the new object leaves the original's map alone.
    // Without a stored state the result is an empty map. Groups below the root get none.
    if (node.vGeometry || !node.parent)
      library.pBaseStateMap.set(object, new Map(library.pBaseStateMap.get(node.originalLo)));
    if (origin && this.isHidden(origin)) object.setVisible(false);
    library.add(object, undoredo, true, next, parent);

    if (animated) this.copyAnimations(animated, object);
    this.handOverUV1(node, object);
    // `delete` returns true just once per origin, so if three nodes stem from one object, the
    // first one visited takes over its references.
    if (origin && this.referrers.targets.delete(origin)) {
      moveReferences(library, origin, object, undoredo);
      replaceClippingTargets(this.referrers.planes, origin, object, undoredo);
    }

    // Counts how often each original occurs among the siblings. For children made from A, A and B,
    // only B has a count of 1 and may get an animation source.
    const copies = new Map<unknown, number>();
    for (const { originalLo } of node.children) copies.set(originalLo, (copies.get(originalLo) ?? 0) + 1);
    for (const child of node.children) {
      const source = copies.get(child.originalLo) === 1 ? this.getAnimationSource(child) : null;
      this.addSubtree(child, { next: null, parent: object }, source);
    }
    return object;
  }

  private createObject(node: GeometryBake): Plugin {
    const { vGeometry: geometry, hiddenMatrix } = node;
    if (geometry && !this.checked.has(geometry)) {
      this.checked.add(geometry);
      checkGeometry(this.library, geometry, "Baked object", describeObject(this.baked));
    }
    const object = geometry ? new BufferObject(geometry) : new EmptyObject();
    object.setName(node.name);
    // A hidden matrix takes precedence over the node's own, and its presence also sets the flag on
    // the next line.
    setTransformFromMatrix(object, hiddenMatrix ?? node.matrix);
    object.setTransformationHidden(hiddenMatrix !== null);
    if (object.canHaveMaterial()) {
      for (const material of node.getMaterialList()) object.addMaterialToList(null, material, true);
      object.setActiveMaterial(null, node.getMaterial(), "temporal");
    }
    return object;
  }

  /** What a group or switcher hides stays visible itself: the copy of that group does the hiding. */
  private isHidden(origin: Plugin): boolean {
    if (!this.library.contains(origin) || origin.isEffectivelyVisible()) return false;
    // Finds an ancestor that is invisible or a group. A visible object below a hidden group yields
    // false, one below a hidden mesh yields true.
    const hider = origin.findParent((ancestor) => !ancestor.isVisible() || ancestor instanceof EmptyObject);
    return !(origin.isVisible() && hider instanceof EmptyObject);
  }

  /** The object whose channels move a node, unless an operator in between makes them meaningless. */
  private getAnimationSource(node: GeometryBake): Plugin | null {
    const container = getOrigin(node.parent);
    if (!container) return null;
    // Looks upwards past plain groups. Reaching `baked` means that nothing but groups lies between
    // it and the container; any other stop rules the animation out.
    const stop = container.findParent(
      (ancestor) => ancestor === this.baked || ancestor.getType() !== sceneObjects.EMPTY_OBJECT,
    );
    if (container !== this.baked && stop !== this.baked) return null;
    // The origin may lie deeper than the node, so this climbs to the ancestor that is a direct
    // child of the container.
    return getOrigin(node)?.findParentAndThis(({ parent }) => parent === container) ?? null;
  }

  private copyAnimations(source: Plugin, object: Plugin): void {
    for (const animation of this.library.animations.getAll(source)) {
      pasteKeyframes(this.undoredo, animation, new Map([[object, animation.getChannelsByPlugin(source)]]));
    }
  }

  /**
   * Data stored for this very instance is added anew for the object. Otherwise entries held under
   * the origin's id are moved to the object, and undoing moves them back.
   */
  private handOverUV1(node: GeometryBake, object: Plugin): void {
    const { uv1Library } = this.library;
    const data = uv1Library.getUV1Data(node.getGeometryInstanceId(), true);
    const origin = getOrigin(node);
    if (data) {
      const copy = new GeometryUV1Data(data.material, object, "", data.getUVs());
      runEdit(
        this.undoredo,
        () => uv1Library.add(copy),
        () => uv1Library.remove(copy),
      );
    } else if (origin) {
      runEdit(
        this.undoredo,
        () => uv1Library.replaceObjectId(origin, object),
        () => uv1Library.replaceObjectId(object, origin),
      );
    }
  }
}
