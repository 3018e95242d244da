/*
 * Shortens operations that ask for a single root field: the name and its selection go in, the
 * field's value comes out. Each call makes its own client through getSDK.
 */
import type { Cloud } from "../../core/platform/cloud";
import type { Selection } from "./queryBuilder";
import { getSDK, type SdkOptions } from "./resourcesSdk";
import type { OperationKind } from "./schemaTables";
import type { Variables } from "./transport";

interface FieldOptions extends Omit<SdkOptions, "cloud"> {
  readonly variables?: Variables;
}

/** Runs an operation of one root field and resolves with its value, which must exist. */
const rootField =
  (kind: OperationKind) =>
  async <Value>(
    name: string,
    field: Selection[string],
    cloud: Cloud,
    options: FieldOptions = {},
  ): Promise<Value> => {
    const sdk = await getSDK({ ...options, cloud });
    const value = (await sdk(kind)<Record<string, Value | null>>({ [name]: field }, options))?.[name];
    // Only null and undefined count as missing, so a result of 0, false or an empty string is
    // returned.
    if (value === null || value === undefined) throw new Error(`The platform returned no ${name}`);
    return value;
  };

export const queryField = rootField("query");
export const mutateField = rootField("mutation");
