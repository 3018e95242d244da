import { randomUUID } from "node:crypto";
import { WORKSPACES } from "../sample/workspaces";

/**
 * How an account signs in. This platform also simulates the other providers, so it knows a password for each
 * account.
 */
export type SignInMethod = "email" | "google" | "apple" | "github" | "slack" | "sso";

export interface Account {
  readonly id: string;
  readonly email: string;
  readonly method: SignInMethod;
  /** As `hashPassword` stores it. */
  password: string;
  username: string;
  firstName: string;
  lastName: string;
  occupation: string | null;
  /** The versions of the policies last accepted; 0 for never. */
  tou: number;
  gdpr: number;
  newsletter: boolean;
  /** Outstanding until the address is confirmed. */
  verificationToken: string | null;
  /** Requested only on the website, so that the app has to send users there. */
  country: string | null;
  readonly workspaceIds: readonly string[];
  /** Its role in all of them; see `roleOf`. */
  readonly role?: string;
}

export const roleOf = (account: Account): string => account.role ?? "manage_2024";

type Given = "email" | "method" | "password" | "firstName" | "lastName";

export function newAccount(fields: Pick<Account, Given> & Partial<Account>): Account {
  return {
    id: randomUUID(),
    username: `${fields.firstName} ${fields.lastName}`.trim(),
    occupation: null,
    tou: 0,
    gdpr: 0,
    newsletter: false,
    verificationToken: null,
    country: "Norway",
    workspaceIds: WORKSPACES.map(({ id }) => id),
    ...fields,
  };
}
