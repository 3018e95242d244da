const DIGITS = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";

/** The form of a project's id in share links: its UUID as one number in base 62. */
export function shortId(uuid: string): string {
  let value = BigInt(`0x${uuid.replaceAll("-", "")}`);
  let text = "";
  do {
    text = DIGITS[Number(value % 62n)] + text;
    value /= 62n;
  } while (value > 0n);
  return text;
}
