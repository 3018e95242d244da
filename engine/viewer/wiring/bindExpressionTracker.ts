/*
 * Routes the change signals of the scene to one expression tracker. Owners of formulas are
 * registered when they are added, dropped when they are removed, and noted on other changes.
 * Variables and data sets are also sources: their changes make the formulas that use them be
 * interpreted again, renamed or, for a removed variable, filled in with its value. Finished
 * loading registers the background, then interprets everything.
 */
import type { ChangeRecord } from "../../core/model/changeRecord";
import type { LibraryObject } from "../../core/model/libraryObject";
import type { DataSet } from "../../expressions/dataSet";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import { type Variable, VariableChangeType } from "../../expressions/variable";
import { VariableChangePass } from "../../expressions/variableChangePass";
import { InteractionChangeType } from "../../interactions/model/interactionTypes";
import { TransformationStateChangeType } from "../../interactions/transitions/transformationState";
import type { ExpressionOwner } from "../../library/expressionHelper";
import { MaterialChangeType } from "../../materials/materialEnums";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import { UIChangeType } from "../../ui/model/vocabulary";
import type { App } from "../app";
import { ExpressionTracker } from "../managers/expressionTracker";

/**
 * Only these two members are compared, so an enumeration of any kind of owner can be passed.
 */
type ChangeTypes = { readonly ADD: unknown; readonly REMOVE: unknown };
type Services = Pick<App, "loader" | "library" | "defaultChangesTracker" | "connections"> &
  Partial<Pick<App, "undoredo">>;
type Owner = ExpressionOwner & Pick<LibraryObject, "sigChange">;
type OwnerChange = { readonly self: Owner; readonly type: unknown };

/** Keeps the scene's formulas up to date. */
export function bindExpressionTracker({
  loader,
  library,
  defaultChangesTracker: changes,
  connections,
  undoredo = null,
}: Services): void {
  const tracker = new ExpressionTracker(library.expHelper, undoredo);
  // Takes a function rather than a list, so that variables added later can be included.
  const pass = new VariableChangePass(() => library.variableLibrary.getAll());
  const { background } = library.rendererSettings;
  const backgroundOwners = [background, background.imageOptions];
  connections.add(() => tracker.clear());

  /** @param edited the type of the change that a new input is to the owner */
  const follow = (
    { self: owner, type }: OwnerChange,
    edited: unknown,
    self?: ExpressionContext["self"],
    types: ChangeTypes = PluginChangeType,
  ) => {
    // Reports a new input on the owner's own signal, with the type that fits its kind, so that the
    // rest of the viewer learns of it like any other edit.
    const emitInputChange = () => owner.sigChange.emit({ self: owner, type: edited });
    if (type === types.ADD) tracker.addOwner(owner, emitInputChange, self);
    else if (type === types.REMOVE) tracker.removeOwner(owner);
    else tracker.noteChange(owner);
  };
  // Formulas still contain the old name at this point, so the tracker needs it to find them.
  const followName = ({ self, data }: ChangeRecord<Variable | DataSet, unknown>) =>
    tracker.rename(self, (data as { oldName: string }).oldName);

  connections.connect(changes.sigLibraryObjectChange, (change) =>
    follow(change, PluginChangeType.DEFAULT, change.self),
  );
  connections.connect(changes.sigUserInterfaceChange, (change) =>
    follow(change, UIChangeType.SETTINGS, change.self),
  );
  connections.connect(changes.sigTransformationStateChange, (change) =>
    follow(change, TransformationStateChangeType.DEFAULT, change.self, TransformationStateChangeType),
  );
  connections.connect(changes.sigMaterialObjectChange, (change) =>
    follow(change, MaterialChangeType.SETTINGS, change.self),
  );
  // Interactions, like variables below, are followed without a `self`.
  connections.connect(changes.sigInteractionChange, (change) =>
    follow(change, InteractionChangeType.DEFAULT),
  );
  // One signal stands for both background owners, so both are noted.
  connections.connect(background.sigChange, () => {
    for (const owner of backgroundOwners) tracker.noteChange(owner);
  });

  // Users are found by name, so a formula written before its data set existed is interpreted once
  // that is added.
  connections.connect(changes.sigDataSetChange, (change) => {
    const { self, type } = change;
    if (type === "NAME") followName(change);
    else if (type === "ADD" || type === "REMOVE" || type === "VALUE_CHANGE")
      tracker.interpretUsers(self.getName());
  });
  connections.connect(changes.sigVariableChange, (change) => {
    const { self, type } = change;
    // Comes before the cases below, so that a new variable is already an owner when its users are
    // interpreted, and a removed one no longer is when its value is put in their place.
    follow(change, VariableChangeType.INPUT);
    if (type === "VALUE_CHANGE") pass.run(self);
    else if (type === "ADD") tracker.interpretUsers(self.getName());
    else if (type === "NAME") followName(change);
    else if (type === "REMOVE" && !library.variableLibrary.isMoving) tracker.inlineVariable(self);
  });

  // The background is not announced by an ADD, so it is registered here, ahead of the
  // interpretation that has to include it.
  connections.connect(loader.sigLoaded, () => {
    for (const owner of backgroundOwners) tracker.addOwner(owner);
    tracker.interpretAll();
  });
}
