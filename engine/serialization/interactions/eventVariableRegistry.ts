import { getOrAdd } from "../../core/values/getOrAdd";
import { Variable } from "../../expressions/variable";

/** Events once carried values. Reading such interactions makes a variable for each event, which the loader collects. */
export class EventVariableRegistry {
  /** By the name of the event. */
  static readonly eventToVarConvertMap = new Map<string, Variable>();

  static registerVarIfNeeded(name: string): Variable {
    return getOrAdd(this.eventToVarConvertMap, name, () => new Variable({ name, input: "0" }));
  }

  /** Called before every load, or one project's variables would turn up in the next. */
  static clear(): void {
    this.eventToVarConvertMap.clear();
  }
}
