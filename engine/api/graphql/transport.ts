/*
 * Posts a finished document with its variables and resolves with the data of the answer. Variables
 * are first searched for files: without any, the request is JSON, otherwise it is a multipart form
 * with null in place of each file. Both forms go through postToResources, which sends them with
 * retries and turns failed statuses, unreadable bodies and GraphQL errors into rejections.
 */
import { parseJson } from "../../../shared/parseJson";
import { isRecord } from "../../../shared/qelt3/ids";
import { ErrorWithExtras, type Extras, ServerErrorWithExtras } from "../errors";
import { fetchWithRetry, receiveText } from "../qeltFetch";
import type { OperationKind } from "./schemaTables";

export type Variables = Record<string, unknown>;

export interface FetchOptions {
  readonly headers?: Readonly<Record<string, string>>;
}

type FileContent = ArrayBuffer | ArrayBufferView<ArrayBuffer> | Pick<Blob, "arrayBuffer">;

interface GraphQLResponse {
  readonly data?: unknown;
  readonly errors?: readonly { message?: string; type?: string; extensions?: { code?: string } }[];
}

const UNAUTHORIZED = /^(unauthorized|unauthenticated)$/i;

export function valueIsBuffer(value: unknown): value is FileContent {
  if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) return true;
  // Other objects count as files by their arrayBuffer method, so a Blob-like object need not be a
  // real Blob.
  return typeof (value as Partial<Blob> | null | undefined)?.arrayBuffer === "function";
}

/** A copy of the value with null for every file; `files` receives the paths at which each one occurs. */
function extractFiles(value: unknown, path: string, files: Map<FileContent, string[]>): unknown {
  if (valueIsBuffer(value)) {
    // The map is keyed by identity, so one buffer used in two variables is listed once with two
    // paths.
    files.set(value, [...(files.get(value) ?? []), path]);
    return null;
  }
  if (Array.isArray(value)) return value.map((item, i) => extractFiles(item, `${path}.${i}`, files));
  // A date has to be returned as it is, since rebuilding it from its entries would leave an empty
  // object.
  if (!isRecord(value) || value instanceof Date) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [key, extractFiles(item, `${path}.${key}`, files)]),
  );
}

/** A GraphQL multipart request: `operations`, `map`, then one field for each path. */
async function createUploadForm(
  query: string,
  variables: unknown,
  files: Map<FileContent, string[]>,
): Promise<FormData> {
  const uploads = [...files].flatMap(([file, paths]) => paths.map((path) => ({ file, path })));
  // The path "variables.varObject3" declares $varObject3. Files must therefore sit directly in the
  // variables: a nested path such as "variables.a.0" would not give a valid variable name.
  const declarations = uploads.map(({ path }) => `$${path.slice("variables.".length)}: SHA1HashOrUpload!`);
  // The search text depends on the two blanks that buildQuery writes after the keyword, and only
  // the first match, the head, is replaced.
  const document = query
    .replace("mutation  {", () => `mutation (${declarations.join(", ")}) {`)
    .replace(/(?<!\\)"(\$varObject\d+)"/g, "$1"); // an escaped quote lies inside a longer string
  const form = new FormData();
  form.append("operations", JSON.stringify({ query: document, variables }));
  // Spreading the list into an object gives the keys "0", "1" and so on, which must match the
  // field names appended below.
  form.append("map", JSON.stringify({ ...uploads.map(({ path }) => [path]) }));
  for (const [i, { file, path }] of uploads.entries()) {
    const bytes = file instanceof Blob || !("arrayBuffer" in file) ? file : await file.arrayBuffer();
    form.append(String(i), new Blob([bytes]), path);
  }
  return form;
}

/** The function that sends a document: as JSON or, when its variables hold files, as a multipart form. */
export function apiFetch(url: string, options: FetchOptions, operation: OperationKind) {
  return async (query: string, variables: Variables = {}): Promise<unknown> => {
    const files = new Map<FileContent, string[]>();
    const withoutFiles = extractFiles(variables, "variables", files);
    if (files.size > 0)
      return postToResources(url, await createUploadForm(query, withoutFiles, files), options, operation);
    // Only the JSON request names its content type; for a form, fetch adds the type itself,
    // together with the boundary that separates the parts.
    const headers = { "Content-Type": "application/json", ...options.headers };
    return postToResources(url, JSON.stringify({ query, variables }), { ...options, headers }, operation);
  };
}

/** Resolves with the response's `data`. GraphQL errors reject, also when part of the data came with them. */
export async function postToResources(
  url: string,
  body: string | FormData,
  fetchOptions: FetchOptions,
  operation: OperationKind,
): Promise<unknown> {
  const response = await fetchWithRetry(url, { ...fetchOptions, method: "POST", body });
  const { data, errors } = ((await handleFetchResponse(response, { url, operation })) ??
    {}) as GraphQLResponse;
  // An empty list of errors counts as success.
  if (!errors?.length) return data;
  const error = new ErrorWithExtras(errors.map(({ message }) => message).join("; "), {
    url,
    operation,
    errors,
  });
  const codes = errors.flatMap(({ type, message, extensions }) => [type, message, extensions?.code]);
  // The pattern must match a whole text, in either case of letters. A code of "UNAUTHENTICATED"
  // qualifies, but a longer message that merely contains the word does not.
  if (codes.some((code) => UNAUTHORIZED.test(code ?? ""))) error.type = "Unauthorized";
  throw error;
}

export async function handleFetchResponse(response: Response, errorContext: Extras = {}): Promise<unknown> {
  // The body is read as text first, so that it can still be reported when it turns out not to be
  // JSON.
  const text = await receiveText(response);
  const json = parseJson(text);
  if (response.ok) {
    if (json === undefined) throw new ErrorWithExtras("Could not parse JSON response", { response: text });
    return json;
  }
  if (!isRecord(json)) throw new ServerErrorWithExtras(text, response.status, { ...errorContext });
  const details = isRecord(json.details) ? json.details : {};
  // The context comes after the details, so the request's own url and operation win over members
  // of the same name sent by the server.
  throw new ServerErrorWithExtras(String(json.message ?? ""), response.status, {
    ...details,
    ...errorContext,
  });
}
