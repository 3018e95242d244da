/*
 * Keeps one insertion-ordered set for each kind of selectable thing and signals changes to
 * listeners. The adding, removing and clearing methods edit these sets directly or through private
 * helpers, then call change, which raises the revision and emits. The kinds form two groups: parts
 * that belong to an owner, and wholes, meaning objects and user interface elements. Successfully
 * adding or removing a whole passes through switchToObjectMode, which drops the owner and the
 * parts, so such a call emits twice. Adding a part neither sets the owner nor clears the wholes;
 * callers set the owner themselves.
 */
import { Vector3 } from "../../core/math";
import { Signal } from "../../core/signal";
import { equalSets, getFirstValueInSet, getLastValueInSet } from "../../core/values/sets";
import type { Edge } from "../../geometry/polygonMesh/edge";
import type { Face } from "../../geometry/polygonMesh/face";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import * as elements from "../../geometry/tools/impliedElements";
import type { UserInterface } from "../../ui/model/userInterface";
import type { Selectable } from "../handles/selectable";
import type { Plugin } from "../plugin/plugin";
import type { SelectionMask } from "./selectionMask";

type Optional<T> = T | null | undefined;

/** The kinds of what can be selected, named like the flags of a mask. */
interface SelectedSets {
  readonly vertex: Set<Vertex>;
  readonly edge: Set<Edge>;
  readonly face: Set<Face>;
  readonly subobject: Set<Selectable>;
  readonly object: Set<Plugin>;
  readonly userInterface: Set<UserInterface>;
  readonly splatPoint: Set<number>;
}
type Kind = keyof SelectedSets;

/**
 * The three lists build on one another, so a kind added here also counts as owned and as a kind of
 * its own.
 */
const GEOMETRY_KINDS: readonly Kind[] = ["vertex", "edge", "face", "splatPoint"];
/** What belongs to the owner. */
const OWNED_KINDS: readonly Kind[] = [...GEOMETRY_KINDS, "subobject"];
/**
 * Clearing, comparing, merging, subtracting, filtering and copying loop over this list. The type
 * doesn't check that it is complete: a kind left out would compile and then be skipped by all of
 * them.
 */
const KINDS: readonly Kind[] = [...OWNED_KINDS, "object", "userInterface"];

/**
 * Adding a value that a Set already holds leaves it in its old place, hence the deletion first.
 * With a, b, c in the set, moving a gives b, c, a.
 */
function moveToEnd<T>(set: Set<T>, element: T): void {
  set.delete(element);
  set.add(element);
}

/**
 * The result follows the order of the first set and is a separate array, so either set may change
 * while a caller walks it.
 */
function getCommon<T>(order: ReadonlySet<T>, other: ReadonlySet<T>): T[] {
  return [...order].filter((element) => other.has(element));
}

/**
 * What the user has selected, in the order of selecting: whole objects and elements of the user interface or, with an
 * owner, parts of that object. What is derived from a selection is kept with its revision, which grows with every change.
 */
export class Selection {
  /**
   * The static functions take the elements as arguments; the instance methods of the same names
   * apply them to what is selected here.
   */
  static readonly getVerticesFromEdges = elements.getVerticesFromEdges;
  static readonly getVerticesFromFaces = elements.getVerticesFromFaces;
  static readonly getEdgesFromFaces = elements.getEdgesFromFaces;
  static readonly getEdgesFromVertices = elements.getEdgesFromVertices;
  static readonly getFacesFromVertices = elements.getFacesFromVertices;
  static readonly getFacesFromEdges = elements.getFacesFromEdges;

  readonly sigChange = new Signal<Selection>();
  /** The owner. Setting it emits nothing. */
  object: Plugin | null = null;
  /**
   * Setting the owner directly doesn't raise this, so something cached by revision notices a new
   * owner no sooner than the next change.
   */
  private revision = 0;
  private readonly sets: SelectedSets = {
    vertex: new Set(),
    edge: new Set(),
    face: new Set(),
    subobject: new Set(),
    object: new Set(),
    userInterface: new Set(),
    splatPoint: new Set(),
  };

  change(): void {
    // Raised before emitting, so that listeners that ask for the revision already get the new one.
    this.revision++;
    this.sigChange.emit(this);
  }

  getRevision(): number {
    return this.revision;
  }

  // Adding: reselected elements move to the end, unless noted otherwise

  addVertex(vertex: Optional<Vertex>): void {
    // A single element takes the same path as a list, so null or undefined changes nothing and
    // emits nothing.
    this.addEach(this.sets.vertex, [vertex]);
  }

  addEdge(edge: Optional<Edge>): void {
    this.addEach(this.sets.edge, [edge]);
  }

  addFace(face: Optional<Face>): void {
    this.addEach(this.sets.face, [face]);
  }

  addSubObject(subObject: Optional<Selectable>): void {
    this.addEach(this.sets.subobject, [subObject]);
  }

  /** Emits the end of the selection of parts first. */
  addObject(object: Optional<Plugin>): void {
    // Without an object the selection of parts goes on and nothing is emitted.
    if (!object) return;
    // Added before the switch, so that listeners to the first of the two emissions already find
    // the object in the set.
    moveToEnd(this.sets.object, object);
    this.switchToObjectMode();
    this.change();
  }

  /** A point that is already selected keeps its order. */
  addSplatPoint(index: number): void {
    this.sets.splatPoint.add(index);
    // Emits even when the point was selected before and the set is unchanged.
    this.change();
  }

  addVertices(vertices: Iterable<Optional<Vertex>>): void {
    this.addEach(this.sets.vertex, vertices);
  }

  addEdges(edges: Iterable<Optional<Edge>>): void {
    this.addEach(this.sets.edge, edges);
  }

  addFaces(faces: Iterable<Optional<Face>>): void {
    this.addEach(this.sets.face, faces);
  }

  /** Always emits. */
  addSubObjects(subObjects: Iterable<Optional<Selectable>>): void {
    // The iterable is copied first because it may be this selection's own set, which moveToEnd
    // reorders during the loop.
    for (const subObject of [...subObjects]) if (subObject) moveToEnd(this.sets.subobject, subObject);
    this.change();
  }

  addObjects(objects: Iterable<Optional<Plugin>>): void {
    this.addWholes(this.sets.object, objects);
  }

  /**
   * Selecting user interface elements ends the selection of parts but leaves selected objects
   * alone, as switchToObjectMode clears neither set of wholes.
   */
  addUserInterfaces(userInterfaces: Iterable<Optional<UserInterface>>): void {
    this.addWholes(this.sets.userInterface, userInterfaces);
  }

  /** Points that are already selected keep their order. */
  addSplatPoints(indices: Iterable<number>): void {
    const added = [...indices];
    if (added.length === 0) return;
    for (const index of added) this.sets.splatPoint.add(index);
    this.change();
  }

  /**
   * Moves the present elements to the end in the given order and emits once for the whole list.
   * Adding a, null, b to a set of b, c gives c, a, b. When nothing is present, there is no
   * emission and the revision stays.
   */
  private addEach<T>(set: Set<T>, added: Iterable<Optional<T>>): void {
    // The copy matters when a caller passes the set being edited: deleting and re-adding elements
    // while iterating over a Set makes the loop meet them again without end.
    const present = [...added].filter((element) => element !== null && element !== undefined);
    if (present.length === 0) return;
    for (const element of present) moveToEnd(set, element);
    this.change();
  }

  /** Objects that are already selected keep their order. Always emits, after the end of the selection of parts. */
  private addWholes<T>(set: Set<T>, added: Iterable<Optional<T>>): void {
    const present = [...added].filter((element) => element !== null && element !== undefined);
    for (const element of present) set.add(element);
    // A list without any element leaves owner and parts as they are, though the change below is
    // still emitted. The revision thus grows by two with elements and by one without.
    if (present.length > 0) this.switchToObjectMode();
    this.change();
  }

  // Removing returns whether it was selected

  removeVertex(vertex: Vertex): boolean {
    return this.remove(this.sets.vertex, vertex);
  }

  removeEdge(edge: Edge): boolean {
    return this.remove(this.sets.edge, edge);
  }

  removeFace(face: Face): boolean {
    return this.remove(this.sets.face, face);
  }

  removeSubObject(subObject: Selectable): boolean {
    return this.remove(this.sets.subobject, subObject);
  }

  removeObject(object: Plugin): boolean {
    return this.removeWhole(this.sets.object, object);
  }

  removeUserInterface(userInterface: UserInterface): boolean {
    return this.removeWhole(this.sets.userInterface, userInterface);
  }

  removeSplatPoint(index: number): boolean {
    return this.remove(this.sets.splatPoint, index);
  }

  private remove<T>(set: Set<T>, element: T): boolean {
    const isRemoved = set.delete(element);
    // The owner stays, even when its last selected part has gone.
    if (isRemoved) this.change();
    return isRemoved;
  }

  private removeWhole<T>(set: Set<T>, element: T): boolean {
    // An element that wasn't selected leaves everything untouched, including the parts. After a
    // real removal the parts and the owner go too, even if other wholes remain selected.
    if (!set.delete(element)) return false;
    this.switchToObjectMode();
    this.change();
    return true;
  }

  // Clearing always emits

  clearVertices(): void {
    this.clearKinds(["vertex"]);
  }

  clearEdges(): void {
    this.clearKinds(["edge"]);
  }

  clearFaces(): void {
    this.clearKinds(["face"]);
  }

  clearSubObjects(): void {
    this.clearKinds(["subobject"]);
  }

  clearObjects(): void {
    this.clearKinds(["object"]);
  }

  clearSplatPoints(): void {
    this.clearKinds(["splatPoint"]);
  }

  clearUserInterfaces(): void {
    this.clearKinds(["userInterface"]);
  }

  clear(): void {
    // Reset before clearKinds emits, so that listeners don't see the old owner beside empty sets.
    this.object = null;
    this.clearKinds(KINDS);
  }

  /** Ends the selection of parts. */
  switchToObjectMode(): void {
    this.object = null;
    this.clearKinds(OWNED_KINDS);
  }

  private clearKinds(kinds: readonly Kind[]): void {
    // All sets are emptied before the one emission, so listeners don't meet a half-cleared
    // selection. The owner isn't touched here; callers that end its selection reset it first.
    for (const kind of kinds) this.sets[kind].clear();
    this.change();
  }

  // Reading

  getVertices(): ReadonlySet<Vertex> {
    // This is the live set, as with the other getters of this group: it changes with the
    // selection. Copy it to keep a state or to loop while selecting.
    return this.sets.vertex;
  }

  getEdges(): ReadonlySet<Edge> {
    return this.sets.edge;
  }

  getFaces(): ReadonlySet<Face> {
    return this.sets.face;
  }

  getSubObjects(): ReadonlySet<Selectable> {
    return this.sets.subobject;
  }

  getObjects(): ReadonlySet<Plugin> {
    return this.sets.object;
  }

  getUserInterfaces(): ReadonlySet<UserInterface> {
    return this.sets.userInterface;
  }

  getSplatPoints(): ReadonlySet<number> {
    return this.sets.splatPoint;
  }

  getFirstAddedVertex(): Vertex | null {
    // The first in the set's order, which is the oldest element that hasn't been reselected since.
    return getFirstValueInSet(this.sets.vertex);
  }

  getFirstAddedEdge(): Edge | null {
    return getFirstValueInSet(this.sets.edge);
  }

  getFirstAddedFace(): Face | null {
    return getFirstValueInSet(this.sets.face);
  }

  getFirstAddedSubObject(): Selectable | null {
    return getFirstValueInSet(this.sets.subobject);
  }

  getFirstAddedObject(): Plugin | null {
    return getFirstValueInSet(this.sets.object);
  }

  getFirstAddedUserInterface(): UserInterface | null {
    return getFirstValueInSet(this.sets.userInterface);
  }

  // These iterate over the whole set; don't call them every frame.

  getLastAddedVertex(): Vertex | null {
    return getLastValueInSet(this.sets.vertex);
  }

  getLastAddedEdge(): Edge | null {
    return getLastValueInSet(this.sets.edge);
  }

  getLastAddedFace(): Face | null {
    return getLastValueInSet(this.sets.face);
  }

  getLastAddedSubObject(): Selectable | null {
    return getLastValueInSet(this.sets.subobject);
  }

  getLastAddedObject(): Plugin | null {
    // addObjects keeps the place of objects already selected, so this needn't be the object passed
    // in last; addObject does move it to the end.
    return getLastValueInSet(this.sets.object);
  }

  getLastAddedUserInterface(): UserInterface | null {
    return getLastValueInSet(this.sets.userInterface);
  }

  /** Points of splat clouds don't count as elements. */
  isInSelection(element: unknown): boolean {
    // Splat points are plain numbers, so a number passed in would otherwise match an index.
    return KINDS.some((kind) => kind !== "splatPoint" && this.getSet(kind).has(element));
  }

  /** Elements of the user interface don't count. */
  isEmpty(): boolean {
    return this.isGeometryEmpty() && this.sets.subobject.size + this.sets.object.size === 0;
  }

  isUIEmpty(): boolean {
    return this.sets.userInterface.size === 0;
  }

  isGeometryEmpty(): boolean {
    // Splat points count as geometry here, unlike in isInSelection. Handles don't.
    return GEOMETRY_KINDS.every((kind) => this.sets[kind].size === 0);
  }

  /**
   * Widens the set's type, so that generic loops over the kinds can test, add and delete elements
   * without knowing their type.
   */
  private getSet(kind: Kind): Set<unknown> {
    return this.sets[kind];
  }

  toString(): string {
    const { vertex, edge, face, subobject, object, splatPoint } = this.sets;
    return `Selection has: ${vertex.size}v, ${edge.size}e, ${face.size}f, ${subobject.size}so, ${object.size}o, ${splatPoint.size}sp`;
  }

  // Elements that the selected ones imply

  getVerticesFromEdges(): Set<Vertex> {
    return elements.getVerticesFromEdges(this.sets.edge);
  }

  getVerticesFromFaces(): Set<Vertex> {
    return elements.getVerticesFromFaces(this.sets.face);
  }

  getEdgesFromFaces(): Set<Edge> {
    return elements.getEdgesFromFaces(this.sets.face);
  }

  getEdgesFromVertices(): Set<Edge> {
    return elements.getEdgesFromVertices(this.sets.vertex);
  }

  getFacesFromVertices(): Set<Face> {
    return elements.getFacesFromVertices(this.sets.vertex);
  }

  getFacesFromEdges(): Set<Face> {
    return elements.getFacesFromEdges(this.sets.edge);
  }

  getAllVertices(): Set<Vertex> {
    // The set drops duplicates: a vertex that is selected and also belongs to a selected edge
    // appears once, at its place among the selected ones.
    return new Set([...this.sets.vertex, ...this.getVerticesFromEdges(), ...this.getVerticesFromFaces()]);
  }

  getAllEdges(): Set<Edge> {
    return new Set([...this.sets.edge, ...this.getEdgesFromVertices(), ...this.getEdgesFromFaces()]);
  }

  getAllFaces(): Set<Face> {
    return new Set([...this.sets.face, ...this.getFacesFromVertices(), ...this.getFacesFromEdges()]);
  }

  getVerticesPositions(): Vector3[] {
    // The vectors are new, so callers can change them without moving the vertices.
    return Array.from(this.getAllVertices(), (vertex) => new Vector3().copy(vertex));
  }

  // Comparing and combining

  containsSelection(other: Selection): boolean {
    // Neither order nor owner counts, and an empty selection is contained in any other.
    return KINDS.every((kind) => [...other.sets[kind]].every((element) => this.getSet(kind).has(element)));
  }

  /** The order counts. */
  equals(other: Selection): boolean {
    return this.object === other.object && KINDS.every((k) => equalSets(this.getSet(k), other.getSet(k)));
  }

  /** Adds the other's elements and adopts its owner if it has one. Parts and whole objects stay side by side. */
  mergeWith(other: Selection): this {
    for (const kind of KINDS) {
      const set = this.getSet(kind);
      // Copied because the other may be this selection itself, where moving elements during the
      // loop would not end.
      for (const element of [...other.sets[kind]]) {
        // Merging a into a, b gives b, a, whereas merging point 1 into points 1, 2 leaves 1, 2.
        if (kind === "splatPoint") set.add(element);
        else moveToEnd(set, element);
      }
    }
    this.object = other.object ?? this.object;
    this.change();
    return this;
  }

  /** An object and one below it have the lower one in common. */
  intersectWith(other: Selection): this {
    // The state is kept in a clone because clear empties this selection before the common elements
    // are put back. Each of the steps below emits for itself.
    const former = this.clone();
    this.clear();
    // Handles and owner return when both selections have the same owner, which includes both
    // having none.
    if (former.object === other.object) {
      this.object = other.object;
      for (const handle of getCommon(other.sets.subobject, former.sets.subobject)) this.addSubObject(handle);
    }
    for (const vertex of getCommon(other.sets.vertex, former.sets.vertex)) this.addVertex(vertex);
    for (const edge of getCommon(other.sets.edge, former.sets.edge)) this.addEdge(edge);
    for (const face of getCommon(other.sets.face, former.sets.face)) this.addFace(face);
    for (const index of getCommon(other.sets.splatPoint, former.sets.splatPoint)) this.addSplatPoint(index);
    // Searching in both directions finds the lower object whichever selection holds it. An object
    // found twice just moves to the end. Adding one ends the selection of parts, including those
    // put back above.
    for (const [objects, others] of [
      [former.sets.object, other.sets.object],
      [other.sets.object, former.sets.object],
    ]) {
      for (const object of objects) this.addObject(object.findChildAndThis((child) => others.has(child)));
    }
    const userInterfaces = getCommon(other.sets.userInterface, former.sets.userInterface);
    // addUserInterfaces emits even for an empty list; the check spares that emission.
    if (userInterfaces.length > 0) this.addUserInterfaces(userInterfaces);
    return this;
  }

  subtract(other: Selection): this {
    // The owner stays, and a change is emitted even if nothing was in common.
    for (const kind of KINDS) for (const element of other.sets[kind]) this.getSet(kind).delete(element);
    this.change();
    return this;
  }

  filterAllowed(mask: SelectionMask): this {
    const forbidden = KINDS.filter((kind) => !mask[kind]);
    // Emits once, and not at all when no forbidden kind has elements. The owner is kept.
    if (forbidden.some((kind) => this.sets[kind].size > 0)) this.clearKinds(forbidden);
    return this;
  }

  // Copying

  /** Made by adding, so that of parts beside whole objects only handles and splat points are cloned. */
  clone(): Selection {
    const clone = new Selection();
    // Selected objects or user interface elements reset this to null when they are added below.
    clone.object = this.object;
    clone.addVertices(this.sets.vertex);
    clone.addEdges(this.sets.edge);
    clone.addFaces(this.sets.face);
    clone.addObjects(this.sets.object);
    clone.addUserInterfaces(this.sets.userInterface);
    // Handles and splat points come after the wholes, whose adding would clear them.
    clone.addSubObjects(this.sets.subobject);
    clone.addSplatPoints(this.sets.splatPoint);
    return clone;
  }

  /** A selection with an owner is copied without its whole objects. */
  copy(other: Optional<Selection>, emitSignal = true): void {
    if (!other || this.equals(other)) return;
    for (const kind of KINDS) {
      const set = this.getSet(kind);
      set.clear();
      // Written straight into the sets rather than through the adding methods, which would emit
      // several times and clear parts beside user interface elements.
      for (const element of other.sets[kind]) set.add(element);
    }
    this.object = other.object;
    if (this.object !== null) this.sets.object.clear();
    // Without the signal the revision still grows, so that what was derived from the former
    // content counts as outdated.
    if (emitSignal) this.change();
    else this.revision++;
  }
}
