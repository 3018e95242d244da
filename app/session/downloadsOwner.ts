/**
 * Whose are the downloads? They belong to the user who has signed in last, also after the session has expired. A user who
 * signs in gets them if they may be theirs; anybody else has them removed first, so that nobody sees another's projects.
 *
 * On the desktop and on phones, the platform adapter stores the owner. Earlier versions left one in the page's storage
 * instead, where it may be outdated; a plain browser has only that storage. After a sign-out the stored owner is nobody.
 *
 * | stored owner       | in the page's storage | session at the start | who gets the downloads              |
 * | ------------------ | --------------------- | -------------------- | ----------------------------------- |
 * | Ada                | nobody, or Ada        | any or none          | Ada                                 |
 * | Ada                | Nils                  | any or none          | Ada or Nils, whoever signs in first |
 * | never stored       | Nils                  | somebody's           | the user of that session            |
 * | never stored       | Nils                  | none                 | Nils                                |
 * | never stored       | nobody                | any or none          | whoever signs in first              |
 * | nobody, or damaged | anybody or nobody     | any or none          | whoever signs in first              |
 *
 * On the desktop, a full disk rather leaves no owner than a wrong one (`KnownUsersFile`), and an archive that could not be
 * removed belongs to nobody: it is never listed again (`ArchiveMark`).
 */
import type { KnownUsers } from "../../shared/auth/knownUsers";
import { readPageStorage, userStore } from "./userStore";

/** Compares what the adapter has stored with what an earlier version may have left since. */
export async function findOtherOwner(stored: KnownUsers | null): Promise<void> {
  const { signedIn, downloadsOwner: formerOwner } = readPageStorage();
  if (!stored || !formerOwner || formerOwner === stored.downloadsOwner) return;
  await userStore.write({
    signedIn: signedIn?.id === stored.signedIn?.id ? signedIn : undefined,
    downloadsOwner: stored.downloadsOwner,
    otherOwner: stored.downloadsOwner && formerOwner,
  });
}

/** Takes over the owner in the page's storage, once it is clear that no session says better whose the downloads are. */
export function adoptFormerOwner(): void {
  const { downloadsOwner } = readPageStorage();
  if (downloadsOwner && userStore.read().downloadsOwner === undefined) void setDownloadsOwner(downloadsOwner);
}

/** Gives the downloads to the user who signs in. `remove` resolves to false if it fails; then they stay as they are. */
export async function claimDownloads(userId: string, remove: () => Promise<boolean>): Promise<void> {
  const { downloadsOwner, otherOwner } = userStore.read();
  const owners = [downloadsOwner, otherOwner].filter((id) => id !== undefined);
  if (owners.length === 1 && owners[0] === userId) return;
  if (owners.length === 0 || owners.includes(userId) || (await remove())) await setDownloadsOwner(userId);
}

/** Resolves when the owner is stored: only then may there be downloads of theirs. */
export function setDownloadsOwner(userId: string | undefined): Promise<void> {
  return userStore.write({ signedIn: userStore.read().signedIn, downloadsOwner: userId });
}
