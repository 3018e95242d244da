/*
 * Finds the items an interaction refers to whose ids the scene no longer knows, and takes them out
 * of that interaction. Each referenced item is matched by class to a row of a table; the row names
 * the collection that must know the id and the helper call that drops the reference. Every drop
 * yields one repair record, which goes to the caller's report or, without one, to the library's
 * counter, the console and the error callback. Items whose class has no row are left alone.
 */
import { ErrorReportCategory, ErrorReportType } from "../../core/enums";
import type { LibraryObject } from "../../core/model/libraryObject";
import { QeltEvent } from "../../core/model/qeltEvent";
import { Variable } from "../../expressions/variable";
import { InteractionDataHelper as Helper } from "../../interactions/interactionDataHelper";
import { Interaction } from "../../interactions/model/interaction";
import type { LiveRepair } from "../../loading/saving/saveReports";
import { MaterialPBR } from "../../materials/materialPbr";
import { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { Sound } from "../../textures/sound";
import { UserInterface } from "../../ui/model/userInterface";
import type { SceneLibrary } from "../sceneLibrary";

/**
 * The array is filled in place, so callers read the repairs from the object they passed in.
 */
export interface RepairLog {
  readonly liveRepairs: LiveRepair[];
}

type Item = LibraryObject & { getName(): string };

/** Where the items of one class are kept, and how an interaction releases one. */
interface ReferenceKind<T extends Item = Item> {
  readonly name: LiveRepair["removedRefKind"];
  /**
   * Used only for `instanceof`, never to construct, so abstract classes are accepted too.
   */
  readonly Class: abstract new (...args: never[]) => T;
  getOwner(library: SceneLibrary): { getById(id: string): unknown };
  drop(interaction: Interaction, item: T, library: SceneLibrary): void;
}

/**
 * Checks a row against its own item class, then widens it so that rows of different classes fit
 * into one array. The widening compiles because `drop` is declared as a method, whose parameters
 * TypeScript compares loosely. At run time an item reaches `drop` only after the `instanceof` test
 * of the same row.
 */
const kind = <T extends Item>(row: ReferenceKind<T>): ReferenceKind => row;

/**
 * Searched from the top, so the first class that matches an item decides its row.
 */
const KINDS: readonly ReferenceKind[] = [
  kind<Plugin>({
    name: "plugin",
    Class: Plugin,
    getOwner: (library) => library,
    drop: (interaction, object) => Helper.replacePlugin(interaction, object, null),
  }),
  kind<UserInterface>({
    name: "ui",
    Class: UserInterface,
    getOwner: ({ uiLibrary }) => uiLibrary,
    drop: (interaction, element) => Helper.replaceUI(interaction, element, null),
  }),
  kind({
    name: "material",
    Class: MaterialPBR,
    getOwner: ({ materials }) => materials,
    drop: (interaction, material, { materials }) =>
      Helper.replaceMaterial(interaction, material, null, null, materials),
  }),
  kind({
    name: "sound",
    Class: Sound,
    getOwner: ({ soundLibrary }) => soundLibrary,
    drop: (interaction, sound) => Helper.removeSound(interaction, sound),
  }),
  kind({
    name: "pluginSelection",
    Class: PluginSelection,
    getOwner: ({ pluginSelections }) => pluginSelections,
    drop: (interaction, selection) => Helper.removeSelection(interaction, selection),
  }),
  kind({
    name: "qeltEvent",
    Class: QeltEvent,
    getOwner: ({ qeltEventLibrary }) => qeltEventLibrary,
    drop: (interaction, event) => Helper.removeEvent(interaction, event),
  }),
  kind({
    name: "interaction",
    Class: Interaction,
    getOwner: ({ interactions }) => interactions,
    drop: (interaction, other) => Helper.removeInteraction(interaction, other),
  }),
  kind({
    name: "variable",
    Class: Variable,
    getOwner: ({ variableLibrary }) => variableLibrary,
    drop: (interaction, variable) => Helper.removeVariable(interaction, variable),
  }),
];

/**
 * Drops the references of an interaction to items that aren't in the scene. A save collects the repairs in its report;
 * without one, as during a load, they are counted and logged.
 */
export function removeMissingInteractionDependencies(
  library: SceneLibrary,
  interaction: Interaction,
  report?: RepairLog | null,
): void {
  for (const item of interaction.getAllInteractedObjects() as Item[]) {
    if (item === interaction) continue; // the loader asks before it adds the interaction
    const itemKind = KINDS.find(({ Class }) => item instanceof Class);
    // Presence is tested by id, not by identity: another instance under the same `databaseId`
    // keeps the reference alive.
    if (!itemKind || itemKind.getOwner(library).getById(item.databaseId)) continue;
    itemKind.drop(interaction, item, library);
    const repair: LiveRepair = {
      interactionId: interaction.databaseId,
      interactionName: interaction.getName(),
      removedRefId: item.databaseId,
      removedRefName: item.getName(),
      removedRefKind: itemKind.name,
    };
    if (report) report.liveRepairs.push(repair);
    else logRepair(library, repair);
  }
}

function logRepair(
  library: SceneLibrary,
  { interactionId, removedRefId: targetId, removedRefName: targetName }: LiveRepair,
): void {
  // Goes up once per repair, so an interaction that loses two references adds 2.
  library.danglingInteractionRepairCount++;
  console.error(
    `Dangling interaction dependency detected! The system will remove node "${targetName} ${targetId}" automatically...`,
  );
  library.throwSentryErrorCb(
    ErrorReportType.BREADCRUMB,
    "Dangling interaction dependency repaired during load",
    { targetId, targetName, interactionId },
    ErrorReportCategory.LOAD,
  );
}
