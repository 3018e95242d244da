/** The request of a save. Its large values travel as variables, which the generic client would write into the document. */

import { errorMessage } from "../../../shared/errorMessage";
import { parseJson } from "../../../shared/parseJson";
import { isRecord } from "../../../shared/qelt3/ids";
import type { Cloud } from "../../core/platform/cloud";
import { ErrorWithExtras, ServerErrorWithExtras } from "../errors";
import { getResourcesApiUrl } from "../graphql/resourcesSdk";
import { valueIsBuffer as isUploadValue } from "../graphql/transport";
import { fetchAnswer, receiveText } from "../qeltFetch";

/**
 * A literal is written into the text of the document, while a var only puts the variable's name
 * there.
 */
export type SaveArgument =
  | { readonly kind: "literal"; readonly value: string | number | boolean | null | undefined }
  | { readonly kind: "var"; readonly name: string };

export interface SaveVariable {
  readonly name: string;
  readonly type: string;
  readonly value: unknown;
}

/**
 * Each argument of kind var needs an entry of the same name in variables. Nothing here checks
 * this, and a document that uses an undeclared variable is not valid GraphQL.
 */
export interface SaveMutationSpec {
  readonly mutationName: string;
  readonly args: Readonly<Record<string, SaveArgument>>;
  readonly selection: string;
  readonly variables: readonly SaveVariable[];
}

export function formatLiteral(value: unknown): string {
  if (value === undefined || value === null) return "null";
  // GraphQL strings accept the escapes that JSON uses, so quotes and line breaks in a name can't
  // end the literal early.
  if (typeof value === "string") return JSON.stringify(value);
  if (typeof value === "number" || typeof value === "boolean") return String(value);
  // An object can't be written this way, because GraphQL wants its keys without the quotes that
  // JSON puts around them.
  throw new Error(
    "projectSaveDirect: literal arg must be a primitive — pass complex values as variables instead",
  );
}

/**
 * With a literal id "7" and a variable v of type Int, the result is: mutation ($v: Int) { name(id:
 * "7", size: $v) selection }. At least one argument must remain, since GraphQL doesn't allow empty
 * parentheses.
 */
export function buildDocument({ mutationName, args, selection, variables }: SaveMutationSpec): string {
  const declarations = variables.map(({ name, type }) => `$${name}: ${type}`).join(", ");
  const written = Object.entries(args).flatMap(([name, argument]) => {
    if (argument.kind === "var") return `${name}: $${argument.name}`;
    // An undefined value leaves the argument out, whereas null is written as null. GraphQL tells
    // the two apart: not given, or set to nothing.
    return argument.value === undefined ? [] : `${name}: ${formatLiteral(argument.value)}`;
  });
  const header = declarations ? `mutation (${declarations})` : "mutation";
  return `${header} { ${mutationName}(${written.join(", ")}) ${selection} }`;
}

/** A GraphQL multipart form when a variable holds a file; otherwise JSON. */
export async function buildMultipartBody(query: string, variables: readonly SaveVariable[]) {
  // Only a variable that is itself a file is found; a file nested inside a value is not looked
  // for.
  const uploads = variables.flatMap(({ name, value }) => (isUploadValue(value) ? { name, value } : []));
  // In the multipart form a file's place in the variables holds null, and the map says which part
  // belongs there.
  const values = variables.map(({ name, value }) => [name, isUploadValue(value) ? null : value]);
  const operations = JSON.stringify({ query, variables: Object.fromEntries(values) });
  if (uploads.length === 0) return { body: operations, hasUploads: false };

  const body = new FormData();
  // The multipart convention wants operations first, then the map, then the files.
  body.append("operations", operations);
  // Spreading the array into an object turns the positions into keys: a single upload named
  // varObject0 gives {"0":["variables.varObject0"]}. The parts below must carry the same numbers
  // as names.
  body.append("map", JSON.stringify({ ...uploads.map(({ name }) => [`variables.${name}`]) }));
  for (const [i, { value }] of uploads.entries()) {
    // Blobs and raw bytes are used directly, and another object that offers arrayBuffer is read
    // first.
    const bytes = value instanceof Blob || !("arrayBuffer" in value) ? value : await value.arrayBuffer();
    body.append(String(i), bytes instanceof Blob ? bytes : new Blob([bytes]), String(i));
  }
  return { body, hasUploads: true };
}

/** Resolves with the mutation's field of the response's data. It is sent once: the caller decides about another try. */
export async function executeSaveMutationDirect(spec: SaveMutationSpec, cloud: Cloud): Promise<unknown> {
  const operation = spec.mutationName;
  const url = `${await getResourcesApiUrl(cloud)}?o=${operation}`;
  const context = { url, operation, absoluteUrl: /^https?:/i.test(url) };
  const { body, hasUploads } = await buildMultipartBody(buildDocument(spec), spec.variables);

  let response: Response;
  let text: string;
  try {
    // A form goes without a Content-Type, because fetch sets it together with the boundary that
    // separates the parts.
    response = await fetchAnswer(url, {
      method: "POST",
      body,
      headers: hasUploads ? {} : { "Content-Type": "application/json" },
    });
    // Read inside the try, since the connection can still break after the headers have arrived.
    text = await receiveText(response);
  } catch (error) {
    throw new ErrorWithExtras("Resources request failed", { ...context, error: errorMessage(error) });
  }

  const { status } = response;
  const json = parseJson(text);
  // An answer that is JSON but not an object leaves all four undefined.
  const { message, details, errors, data } = isRecord(json) ? json : ({} as Record<string, unknown>);
  if (!response.ok) {
    // A body that isn't JSON becomes the message itself, and an empty reason gives way to the
    // status text.
    const reason = json === undefined ? text : message;
    // context is spread last, so details from the server can't overwrite the url or the operation.
    const extras = { ...(isRecord(details) && details), ...context };
    throw new ServerErrorWithExtras(String(reason || response.statusText), status, extras);
  }
  if (json === undefined)
    throw new ErrorWithExtras("Could not parse JSON response", { ...context, response: text });
  // GraphQL can report errors with a successful status, so response.ok alone doesn't prove that
  // the mutation ran.
  if (errors) throw new ServerErrorWithExtras("GraphQL error", status, { ...context, graphqlErrors: errors });
  return isRecord(data) ? data[operation] : undefined;
}
