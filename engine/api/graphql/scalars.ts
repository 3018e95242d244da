export interface ScalarCodec {
  /** Writes a value into a document. The default is its JSON text. */
  readonly encode?: (value: unknown) => string | undefined;
  /** Converts a value of a response. The default keeps it. */
  readonly decode?: (value: unknown) => unknown;
}

const NAME = /^[_A-Za-z][_0-9A-Za-z]*$/;

/** Checks text that is written without quotes, where anything but a name could rewrite the document. */
export function bare(name: string): string {
  if (!NAME.test(name)) throw new Error(`${JSON.stringify(name)} is not a valid GraphQL name`);
  return name;
}

function writeLiteral(json: unknown): string {
  if (typeof json !== "object" || json === null) return JSON.stringify(json);
  if (Array.isArray(json)) return `[${json.map(writeLiteral).join(", ")}]`;
  const members = Object.entries(json).map(([key, value]) => `${bare(key)}: ${writeLiteral(value)}`);
  return `{${members.join(", ")}}`;
}

/** A GraphQL input literal with the content that the value's JSON has. */
function toInputLiteral(value: unknown): string {
  return writeLiteral(JSON.parse(JSON.stringify(value) ?? "null"));
}

/** The custom scalars that are not sent and received as plain JSON. */
export const scalars: Readonly<Record<string, ScalarCodec | undefined>> = {
  DateTime: { decode: (value) => new Date(value as string) },
  JSONObject: { encode: toInputLiteral },
};
