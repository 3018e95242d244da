import { type KnownUsers, readKnownUsers } from "../../shared/auth/knownUsers";
import { parseJson } from "../../shared/parseJson";
import type { PlatformBridge } from "../platform/platformBridge";

const SNAPSHOT_KEY = "orbiden_auth_snapshot";
const OWNER_KEY = "orbiden_downloads_owner";

interface DeviceUsers extends KnownUsers {
  /** The id of a second user whose the downloads may be. */
  readonly otherOwner?: string;
}

/** The browser writes its storage late: after a power cut, this may be what an earlier start has stored. */
export function readPageStorage(): KnownUsers {
  try {
    const { user, isAuthenticated } = Object(parseJson(localStorage.getItem(SNAPSHOT_KEY) ?? ""));
    const signedIn = isAuthenticated === true ? user : undefined;
    return readKnownUsers({ signedIn, downloadsOwner: localStorage.getItem(OWNER_KEY) });
  } catch {
    return {}; // storage is blocked
  }
}

function writePageStorage({ signedIn: user, downloadsOwner }: KnownUsers): void {
  const store = (key: string, text: string | undefined) =>
    text === undefined ? localStorage.removeItem(key) : localStorage.setItem(key, text);
  try {
    store(OWNER_KEY, downloadsOwner);
    store(SNAPSHOT_KEY, user && JSON.stringify({ user, isAuthenticated: true }));
  } catch {
    // Storage is full or blocked. The app still works, but not offline.
  }
}

/** Keeps the device's users in the page's storage or, if the platform adapter has one, in a safer store. */
class UserStore {
  private safeStore: PlatformBridge["knownUsers"];
  /** What the safer store holds. */
  private users: DeviceUsers = {};

  /** Resolves to what the safer store holds; null if that is nothing yet. */
  async open({ knownUsers }: PlatformBridge): Promise<KnownUsers | null> {
    this.safeStore = undefined;
    if (!knownUsers) return null;
    const stored = await knownUsers.read().catch((): KnownUsers => ({}));
    this.users = stored ?? { signedIn: readPageStorage().signedIn };
    this.safeStore = knownUsers;
    return stored;
  }

  read(): DeviceUsers {
    return this.safeStore ? this.users : readPageStorage();
  }

  /** Resolves when the users are stored. */
  async write(users: DeviceUsers): Promise<void> {
    if (!this.safeStore) return writePageStorage(users);
    this.users = users;
    const { signedIn, downloadsOwner, otherOwner } = users;
    // For earlier versions; the next start reads the other owner from there, too.
    writePageStorage({ signedIn, downloadsOwner: otherOwner });
    await this.safeStore.write({ signedIn, downloadsOwner }).catch(() => {});
  }
}

export const userStore = new UserStore();
