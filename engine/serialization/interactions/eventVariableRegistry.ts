import { getOrAdd } from "../../core/values/getOrAdd";
import { Variable } from "../../expressions/variable";

/** Events once carried values. Reading such interactions makes a variable for each event, which the load adds. */
export class EventVariableRegistry {
  /** By the name of the event. */
  readonly eventToVarConvertMap = new Map<string, Variable>();

  /** @param proposeName returns the name that the scene would give to a new variable */
  constructor(readonly proposeName: (name: string) => string) {}

  registerVarIfNeeded(name: string): Variable {
    return getOrAdd(this.eventToVarConvertMap, name, () => new Variable({ name, input: "0" }));
  }
}
