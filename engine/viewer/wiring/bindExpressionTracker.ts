import type { ChangeRecord } from "../../core/model/changeRecord";
import type { DataSet } from "../../expressions/dataSet";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import type { Variable } from "../../expressions/variable";
import { VariableChangePass } from "../../expressions/variableChangePass";
import { TransformationStateChangeType } from "../../interactions/transitions/transformationState";
import type { ExpressionOwner } from "../../library/expressionHelper";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import type { App } from "../app";
import { ExpressionTracker } from "../managers/expressionTracker";

type ChangeTypes = { readonly ADD: unknown; readonly REMOVE: unknown };
type Services = Pick<App, "loader" | "library" | "defaultChangesTracker" | "connections">;
type OwnerChange<Owner> = { readonly self: Owner; readonly type: unknown };

/** Keeps the scene's formulas up to date. */
export function bindExpressionTracker({
  loader,
  library,
  defaultChangesTracker: changes,
  connections,
}: Services): void {
  const tracker = new ExpressionTracker(library.expHelper);
  const pass = new VariableChangePass(() => library.variableLibrary.getAll());
  const { background } = library.rendererSettings;
  const backgroundOwners = [background, background.imageOptions];
  connections.add(() => tracker.clear());

  const follow = (
    { self: owner, type }: OwnerChange<ExpressionOwner>,
    self?: ExpressionContext["self"],
    types: ChangeTypes = PluginChangeType,
  ) => {
    if (type === types.ADD) tracker.addOwner(owner, self);
    else if (type === types.REMOVE) tracker.removeOwner(owner);
    else tracker.noteChange(owner);
  };
  const followAsSelf = (change: OwnerChange<ExpressionOwner & ExpressionContext["self"]>) =>
    follow(change, change.self);
  const followName = ({ self, data }: ChangeRecord<Variable | DataSet, unknown>) =>
    tracker.rename(self, (data as { oldName: string }).oldName);

  connections.connect(changes.sigLibraryObjectChange, followAsSelf);
  connections.connect(changes.sigUserInterfaceChange, followAsSelf);
  connections.connect(changes.sigTransformationStateChange, (change) =>
    follow(change, change.self, TransformationStateChangeType),
  );
  connections.connect(changes.sigMaterialObjectChange, followAsSelf);
  connections.connect(changes.sigInteractionChange, (change) => follow(change));
  connections.connect(background.sigChange, () => {
    for (const owner of backgroundOwners) tracker.noteChange(owner);
  });

  connections.connect(changes.sigDataSetChange, (change) => {
    const { self, type } = change;
    if (type === "NAME") followName(change);
    else if (type === "ADD" || type === "REMOVE" || type === "VALUE_CHANGE")
      tracker.interpretUsers(self.getName());
  });
  connections.connect(changes.sigVariableChange, (change) => {
    const { self, type } = change;
    follow(change);
    if (type === "VALUE_CHANGE") pass.run(self);
    else if (type === "ADD") tracker.interpretUsers(self.getName());
    else if (type === "NAME") followName(change);
    else if (type === "REMOVE" && !library.variableLibrary.isMoving) tracker.inlineVariable(self);
  });

  connections.connect(loader.sigLoaded, () => {
    for (const owner of backgroundOwners) tracker.addOwner(owner);
    tracker.interpretAll();
  });
}
