import type { AuthUser } from "../../shared/auth/knownUsers";
import type { PlatformBridge } from "../platform/platformBridge";
import { findOtherOwner } from "./downloadsOwner";
import { userStore } from "./userStore";

/** Reads who has used this device. Must resolve before the first session check. */
export async function openKnownUsers(platform: PlatformBridge): Promise<void> {
  await findOtherOwner(await userStore.open(platform));
}

/** The last signed-in user, who may use the app while the platform is unreachable. */
export const readAuthSnapshot = (): AuthUser | null => userStore.read().signedIn ?? null;

export const writeAuthSnapshot = (user: AuthUser | null): void =>
  void userStore.write({ ...userStore.read(), signedIn: user?.id ? user : undefined });
