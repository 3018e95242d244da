/*
 * Keeps interactions in order, maintains the list of their groups, and passes changes of scene
 * items on to the references inside them. `OrderedLibrary` handles the entries; the groups follow
 * along, as an interaction brings its group when it is put in and groups without members go when
 * one is taken out. Those drops are not recorded by themselves, so edits that can cause them first
 * record the group list. The reference methods loop over the entries and leave the decisions to
 * `InteractionDataHelper`.
 */
import type { LibraryObject } from "../core/model/libraryObject";
import { Signal } from "../core/signal";
import { type Recorder, runEdit } from "../core/undoRedo";
import { nextAvailableName } from "../core/values/nextAvailableName";
import type { MaterialInterface } from "../materials/materialInterface";
import type { Plugin } from "../scene/plugin/plugin";
import type { AnimatedTexture } from "../textures/animated/animatedTexture";
import type { QeltTexture } from "../textures/qeltTexture";
import { getActionTextures, getInteractedObjects, type InteractedObjects } from "./interactedObjects";
import { type Collection, InteractionDataHelper as rules } from "./interactionDataHelper";
import type { Interaction } from "./model/interaction";
import type { InteractionGroup } from "./model/interactionGroup";
import { OrderedLibrary } from "./orderedLibrary";

/** The stored side of `InteractionLibrary`: interactions in firing order, their groups, and the upkeep of references. */
export class InteractionCollection extends OrderedLibrary<Interaction> {
  readonly sigInteractionAdded = new Signal<Interaction>();
  readonly sigInteractionRemoved = new Signal<Interaction>();
  /**
   * These are the public signals under a second name and not signals of their own. Initialisers
   * run from top to bottom, so they must stay below the two above.
   */
  protected readonly sigAdded = this.sigInteractionAdded;
  protected readonly sigRemoved = this.sigInteractionRemoved;
  /**
   * Each change assigns a new array and leaves the old one as it was. `rememberGroups` relies on
   * this, because it keeps just a reference.
   */
  private groups: InteractionGroup[] = [];

  // Interactions

  override add(
    interaction: Interaction,
    undoredo: Recorder = null,
    keepName = false,
    before: Interaction | null = null,
  ): boolean {
    // A duplicate is refused before anything is recorded, so it leaves no step in the history.
    if (this.contains(interaction)) return false;
    this.rememberGroups(undoredo);
    return super.add(interaction, undoredo, keepName, before);
  }

  /** The other interactions lose their references to it. Its pending actions still run. */
  override remove(interaction: Interaction, undoredo: Recorder = null): boolean {
    if (!this.contains(interaction)) return false;
    this.removeInteractionFromAll(interaction, undoredo);
    this.rememberGroups(undoredo);
    return super.remove(interaction, undoredo);
  }

  /** Gives an interaction another place and group. References to it stay. */
  move(
    undoredo: Recorder,
    interaction: Interaction,
    before: Interaction | null = null,
    group: InteractionGroup | null = null,
  ): boolean {
    // An interaction cannot be placed before itself once it is taken out, so its successor serves
    // as the mark. In A, B, C, moving B before B uses C, and B keeps its place.
    const next = before === interaction ? this.getNextObject(interaction) : before;
    const formerGroup = interaction.getGroup();
    this.rememberGroups(undoredo);
    // Calls the base class directly, because this class's own `remove` would empty the references
    // that other interactions hold.
    super.remove(interaction, undoredo);
    // The group changes while the interaction is out of the list. A former group without other
    // members is gone by then, and the new one enters when the interaction is put back.
    runEdit(
      undoredo,
      () => interaction.setGroup(group),
      () => interaction.setGroup(formerGroup),
    );
    // Passes true for `keepName`, so that the move does not rename the interaction.
    this.add(interaction, undoredo, true, next);
    return true;
  }

  /** Brings the interaction's group along, which left the library if this was its last member. */
  override atomicAdd(interaction: Interaction, keepName = false, before: Interaction | null = null): void {
    this.addGroup(interaction.getGroup());
    super.atomicAdd(interaction, keepName, before);
  }

  protected override takeOut(interaction: Interaction): void {
    // The interaction has to be gone first, since the clean-up looks for groups among the
    // remaining entries.
    super.takeOut(interaction);
    this.removeUnusedGroups();
  }

  override clear(): void {
    this.groups = [];
    super.clear();
  }

  /**
   * The result is in the order of the list, not of the ids, and unknown ids are ignored.
   */
  getAllById(databaseIds: readonly string[]): Interaction[] {
    return this.entries.filter(({ databaseId }) => databaseIds.includes(databaseId));
  }

  getAllInteractedObjects(actionsOnly = false): InteractedObjects {
    return getInteractedObjects(this.entries, actionsOnly);
  }

  /** `getAllInteractedObjects(true).animatedTextures`, cheap enough for every frame. */
  getAnimatedTexturesInUse(): AnimatedTexture[] {
    return getActionTextures(this.entries);
  }

  // Groups, which are identified by their database id

  getGroup(databaseId: string): InteractionGroup | undefined {
    return this.groups.find((group) => group.databaseId === databaseId);
  }

  getAllGroups(): InteractionGroup[] {
    // A copy, so a caller can sort or empty it without touching the library.
    return [...this.groups];
  }

  containsGroup(group: InteractionGroup): boolean {
    return this.getGroup(group.databaseId) !== undefined;
  }

  getAllByGroupId(databaseId: string): Interaction[] {
    return this.entries.filter((interaction) => interaction.getGroup()?.databaseId === databaseId);
  }

  /** The interaction after the group's last member. */
  getNextObjectOfGroup(group: InteractionGroup): Interaction | null {
    // The last member by place in the list counts, even if others stand between the members. With
    // A and C in the group, A, B, C, D gives D. A group without members gives null.
    const last = this.getAllByGroupId(group.databaseId).at(-1);
    return last ? this.getNextObject(last) : null;
  }

  getNextAvailableGroupName(name: string): string {
    return nextAvailableName(name, new Set(this.groups.map((group) => group.getName())));
  }

  /**
   * Records no undo step. The interaction must have the group before the clean-up runs, which
   * would otherwise drop the new group as unused.
   */
  setGroup(interaction: Interaction, group: InteractionGroup | null): void {
    interaction.setGroup(group);
    this.addGroup(group);
    this.removeUnusedGroups();
  }

  /**
   * Null and a group whose id is already listed are refused. A group added this way has to get a
   * member before the next clean-up, or it is dropped again.
   */
  addGroup(group: InteractionGroup | null | undefined, undoredo?: Recorder): boolean {
    if (!group || this.containsGroup(group)) return false;
    runEdit(
      undoredo,
      () => this.atomicAddGroup(group),
      () => this.atomicRemoveGroup(group),
    );
    return true;
  }

  removeGroup(undoredo: Recorder, group: InteractionGroup): boolean {
    if (!this.containsGroup(group)) return false;
    // Has to be read before the removal, which sets the members' group to null and so leaves undo
    // no way to find them.
    const members = this.getAllByGroupId(group.databaseId);
    const restore = () => {
      // This puts the group at the end of the list. The step recorded by `rememberGroups` is
      // undone after it and brings back the former order.
      this.atomicAddGroup(group);
      for (const member of members) member.setGroup(group);
    };
    this.rememberGroups(undoredo);
    runEdit(undoredo, () => this.atomicRemoveGroup(group), restore);
    return true;
  }

  /** Groups go with their last member. An undo that passes this step brings all of them back in their order. */
  private rememberGroups(undoredo: Recorder): void {
    const { groups } = this;
    // Does nothing when it is run forward. It must be recorded before the edit that it belongs to,
    // so that undo reaches it last and its list replaces whatever undoing that edit made of the
    // groups.
    runEdit(
      undoredo,
      () => {},
      () => {
        this.groups = [...groups];
      },
    );
  }

  removeUnusedGroups(): void {
    // Interactions without a group put undefined into the set, which matches no group's id.
    const used = new Set(this.entries.map((interaction) => interaction.getGroup()?.databaseId));
    this.groups = this.groups.filter(({ databaseId }) => used.has(databaseId));
  }

  atomicAddGroup(group: InteractionGroup): void {
    // The group is not in the list yet, so its own name does not count as taken. If another group
    // has that name, the group object itself is renamed.
    group.setName(this.getNextAvailableGroupName(group.getName()));
    this.groups = [...this.groups, group];
  }

  /** Its members stay, without a group. */
  atomicRemoveGroup({ databaseId }: InteractionGroup): boolean {
    // The comparison is by id, so another object with the same id removes the group too.
    this.groups = this.groups.filter((group) => group.databaseId !== databaseId);
    for (const member of this.getAllByGroupId(databaseId)) member.setGroup(null);
    return true;
  }

  // References: the rules of `InteractionDataHelper`, for every interaction

  validateInteractions(
    undoredo: Recorder | undefined,
    scene: { getMaterials(): Collection<MaterialInterface> },
  ): void {
    for (const each of this.entries) rules.validateInteractionData(each, undoredo, scene);
  }

  /**
   * Null as the new object empties the references, which is how `removePluginFromAll` works. The
   * history gets one command for each part that changes, not one for the whole call.
   */
  replacePluginForAll(oldObject: Plugin, newObject: Plugin | null, undoredo?: Recorder): void {
    for (const each of this.entries) rules.replacePlugin(each, oldObject, newObject, undoredo);
  }

  removePluginFromAll(object: Plugin, undoredo?: Recorder): void {
    this.replacePluginForAll(object, null, undoredo);
  }

  replaceUIForAll(oldUI: LibraryObject, newUI: LibraryObject | null, undoredo?: Recorder): void {
    for (const each of this.entries) rules.replaceUI(each, oldUI, newUI, undoredo);
  }

  removeUIFromAll(ui: LibraryObject, undoredo?: Recorder): void {
    this.replaceUIForAll(ui, null, undoredo);
  }

  replaceAnimationForAll(
    oldAnimation: LibraryObject,
    newAnimation: LibraryObject | null,
    undoredo?: Recorder,
  ): void {
    for (const each of this.entries) rules.replaceAnimation(each, oldAnimation, newAnimation, undoredo);
  }

  removeAnimationFromAll(animation: LibraryObject, undoredo?: Recorder): void {
    this.replaceAnimationForAll(animation, null, undoredo);
  }

  replaceTransformationForAll(
    oldState: LibraryObject,
    newState: LibraryObject | null,
    undoredo?: Recorder,
  ): void {
    for (const each of this.entries) rules.replaceTransformation(each, oldState, newState, undoredo);
  }

  removeTransformationFromAll(state: LibraryObject, undoredo?: Recorder): void {
    this.replaceTransformationForAll(state, null, undoredo);
  }

  /**
   * An object as `onObject` narrows the change to it: with a red material used on A and on B,
   * replacing it on A leaves B red.
   */
  replaceMaterialForAll(
    oldMaterial: MaterialInterface,
    newMaterial: MaterialInterface | null,
    onObject: Plugin | null | undefined,
    materials: Collection<MaterialInterface>,
    undoredo?: Recorder,
  ): void {
    for (const each of this.entries)
      rules.replaceMaterial(each, oldMaterial, newMaterial, onObject, materials, undoredo);
  }

  removeMaterialFromAll(
    material: MaterialInterface,
    onObject: Plugin | null | undefined,
    materials: Collection<MaterialInterface>,
    undoredo?: Recorder,
  ): void {
    this.replaceMaterialForAll(material, null, onObject, materials, undoredo);
  }

  replaceTextureForAll(
    oldTexture: QeltTexture,
    newTexture: QeltTexture | null,
    textures: Collection<QeltTexture>,
    undoredo?: Recorder,
  ): void {
    for (const each of this.entries) rules.replaceTexture(each, oldTexture, newTexture, textures, undoredo);
  }

  removeTextureFromAll(texture: QeltTexture, textures: Collection<QeltTexture>, undoredo?: Recorder): void {
    this.replaceTextureForAll(texture, null, textures, undoredo);
  }

  removePluginSelectionFromAll(selection: LibraryObject, undoredo?: Recorder): void {
    for (const each of this.entries) rules.removeSelection(each, selection, undoredo);
  }

  removeInteractionFromAll(removed: Interaction, undoredo?: Recorder): void {
    // The removed interaction is skipped, so its own data stays as it was and is intact when undo
    // puts it back.
    for (const each of this.entries) if (each !== removed) rules.removeInteraction(each, removed, undoredo);
  }

  removeEventFromAll(event: LibraryObject, undoredo?: Recorder): void {
    for (const each of this.entries) rules.removeEvent(each, event, undoredo);
  }

  removeSoundFromAll(sound: LibraryObject, undoredo?: Recorder): void {
    for (const each of this.entries) rules.removeSound(each, sound, undoredo);
  }

  removeVariableFromAll(variable: LibraryObject, undoredo?: Recorder): void {
    for (const each of this.entries) rules.removeVariable(each, variable, undoredo);
  }
}
