import { type AuthUser, type KnownUsers, readKnownUsers } from "../../shared/auth/knownUsers";
import { parseJson } from "../../shared/parseJson";
import type { PlatformBridge } from "../platform/platformBridge";

const SNAPSHOT_KEY = "orbiden_auth_snapshot";
const OWNER_KEY = "orbiden_downloads_owner";

function readPageStorage(): KnownUsers {
  try {
    const { user, isAuthenticated } = Object(parseJson(localStorage.getItem(SNAPSHOT_KEY) ?? ""));
    const signedIn = isAuthenticated === true ? user : undefined;
    return readKnownUsers({ signedIn, downloadsOwner: localStorage.getItem(OWNER_KEY) });
  } catch {
    return {}; // storage is blocked
  }
}

async function writePageStorage({ signedIn: user, downloadsOwner }: KnownUsers): Promise<void> {
  const store = (key: string, text: string | undefined) =>
    text === undefined ? localStorage.removeItem(key) : localStorage.setItem(key, text);
  try {
    store(OWNER_KEY, downloadsOwner);
    store(SNAPSHOT_KEY, user && JSON.stringify({ user, isAuthenticated: true }));
  } catch {
    // Storage is full or blocked. The app still works, but not offline.
  }
}

/** Where the users are kept: in the page's storage, unless the adapter has a safer place. */
let read = readPageStorage;
let write = writePageStorage;
/** Whose the downloads may be instead: an earlier version has run since, or its storage is back after a power cut. */
let otherOwner: string | undefined;

/** Opens the adapter's store. Must resolve before the first session check. */
export async function openKnownUsers({ knownUsers }: PlatformBridge): Promise<void> {
  read = readPageStorage;
  write = writePageStorage;
  otherOwner = undefined;
  if (!knownUsers) return;
  const stored = await knownUsers.read().catch((): KnownUsers => ({}));
  const { signedIn, downloadsOwner } = readPageStorage();
  let users = stored ?? { signedIn };
  read = () => users;
  write = async (changed) => {
    users = changed;
    // For earlier versions; the next start reads the other owner from there, too.
    await writePageStorage({ signedIn: changed.signedIn, downloadsOwner: otherOwner });
    await knownUsers.write(changed).catch(() => {});
  };
  if (!stored || !downloadsOwner || downloadsOwner === stored.downloadsOwner) return;
  if (stored.downloadsOwner) otherOwner = downloadsOwner;
  await write({ ...stored, signedIn: signedIn?.id === stored.signedIn?.id ? signedIn : undefined });
}

/**
 * Takes over the owner that an earlier version left in the page's storage. The browser writes that late, so the
 * owner may be outdated: a session that still exists says better whose the downloads are.
 */
export function adoptFormerOwner(): void {
  const { downloadsOwner } = readPageStorage();
  if (downloadsOwner && read().downloadsOwner === undefined) void writeDownloadsOwner(downloadsOwner);
}

/** The last signed-in user, who may use the app while the platform is unreachable. */
export const readAuthSnapshot = (): AuthUser | null => read().signedIn ?? null;

export const writeAuthSnapshot = (user: AuthUser | null): void =>
  void write({ ...read(), signedIn: user?.id ? user : undefined });

/**
 * The id of the user whose downloads this device keeps, also after the session has expired. None if it isn't known, and
 * two if it may be either.
 */
export const readDownloadsOwners = (): string[] =>
  [read().downloadsOwner, otherOwner].filter((id) => id !== undefined);

/** Resolves when the owner is stored: only then may there be downloads of theirs. */
export function writeDownloadsOwner(userId: string | null): Promise<void> {
  otherOwner = undefined;
  return write({ ...read(), downloadsOwner: userId ?? undefined });
}
