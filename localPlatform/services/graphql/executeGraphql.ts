/*
 * Runs GraphQL requests, sent as JSON or as multipart with files. The body is read first, which
 * stores any files and puts their hashes into the variables; then the document is parsed,
 * validated and executed. One Caller per request links the steps: the resolvers check rights
 * through it, and the field resolver draws on its budget of values.
 */
import {
  buildSchema,
  type DocumentNode,
  defaultFieldResolver,
  type ExecutionArgs,
  execute,
  GraphQLError,
  type GraphQLScalarType,
  parse,
  validate,
  valueFromASTUntyped,
} from "graphql";
import { isRecord } from "../../../shared/qelt3/ids";
import { json, type PlatformRequest, type PlatformResponse } from "../../http";
import type { Platform } from "../../platform";
import { accountMutations } from "./accountMutations";
import { Caller, TOO_MUCH } from "./caller";
import { commentMutations } from "./commentMutations";
import { projectMutations } from "./projectMutations";
import { queries } from "./queries";
import source from "./schema.graphql?raw";

export const schema = buildSchema(source);
const uuid = schema.getType("UUID") as GraphQLScalarType;
// Without this, the scalar would accept any value, since schema text can't describe its format.
uuid.parseValue = (value) => {
  if (typeof value === "string" && /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i.test(value)) return value;
  throw new GraphQLError("This is no UUID");
};
uuid.parseLiteral = (node, variables) => uuid.parseValue(valueFromASTUntyped(node, variables));

/** The app's longest document has a few hundred; validating takes more than linear time. */
const MAX_TOKENS = 4000;

/** What a mutation costs as much as: it writes files. */
const VALUES_PER_MUTATION = 20_000;

/** Stores the files of a multipart request, and gives each one's variable its hash. */
async function readMultipart({ binaries }: Platform, request: PlatformRequest, uploads: Map<string, string>) {
  // "operations" holds the query with its variables, and "map" names the variable that each file
  // belongs to.
  const form = await request.formData();
  const { query, variables } = JSON.parse(String(form.get("operations")));
  // For a map of {"0": ["variables.image"]}, the file in part "0" is stored, variables.image
  // becomes its hash, and uploads gets the same hash under "$image". The first path of each part
  // is the one used.
  for (const [part, [path]] of Object.entries<string[]>(JSON.parse(String(form.get("map"))))) {
    const name = path.slice("variables.".length);
    variables[name] = binaries.add(new Uint8Array(await (form.get(part) as Blob).arrayBuffer()));
    uploads.set(`$${name}`, variables[name]);
  }
  return { query, variables };
}

async function run(
  caller: Caller,
  source: string,
  options: Pick<ExecutionArgs, "rootValue" | "variableValues">,
) {
  let document: DocumentNode;
  try {
    // Beyond the token limit, parse throws as it does for a syntax error, so both become an
    // ordinary errors result.
    document = parse(source, { maxTokens: MAX_TOKENS });
  } catch (error) {
    return { errors: [error as GraphQLError] };
  }
  // execute expects a valid document, so nothing may run before this.
  const errors = validate(schema, document);
  if (errors.length > 0) return { errors };
  const result = await execute({
    ...options,
    schema,
    document,
    // Runs for each field of the response, so an alias or a list item is paid for every time. At
    // 20,000 of the 500,000 values each, at most 25 mutations fit into one request.
    fieldResolver(source, args, context, info) {
      caller.spend(info.parentType.name === "Mutation" ? VALUES_PER_MUTATION : 1);
      return defaultFieldResolver(source, args, context, info);
    },
  });
  // An overspent request loses its partial data as well, and gets one error instead of one for
  // each field that failed.
  return caller.isSpent ? { errors: [TOO_MUCH] } : result;
}

/** A resolver for each field of the root types. The other types' fields are properties of what these return. */
export const rootResolvers = (caller: Caller, uploads: ReadonlyMap<string, string>) => ({
  ...queries(caller),
  ...accountMutations(caller),
  ...projectMutations(caller, uploads),
  ...commentMutations(caller),
});

/** Invalid documents get status 200 with their errors, like any other. */
export async function executeGraphql(
  platform: Platform,
  request: PlatformRequest,
): Promise<PlatformResponse> {
  const type = request.header("content-type") ?? "";
  const isMultipart = type.startsWith("multipart/");
  if (!isMultipart && !type.startsWith("application/json")) return json({ message: "Send JSON" }, 415);
  // Files are stored while the body is read, before any resolver could check the account, so
  // multipart needs a session up front. JSON requests leave that check to the resolvers.
  if (isMultipart && !platform.accountOf(request)) return json({ message: "Nobody is signed in" }, 401);
  const uploads = new Map<string, string>();
  // Any failure while reading the parts, such as a missing file or broken JSON, becomes null and
  // then a 400.
  const body = await (isMultipart
    ? readMultipart(platform, request, uploads).catch(() => null)
    : request.json());
  if (body === null) return json({ message: "The multipart request is malformed" }, 400);

  // The resolvers and run must share this object: values spent in either count against the same
  // budget.
  const caller = new Caller(platform, request);
  const result = await run(caller, typeof body.query === "string" ? body.query : "", {
    rootValue: rootResolvers(caller, uploads),
    variableValues: isRecord(body.variables) ? body.variables : undefined,
  });
  return json(result);
}
