/*
 * Lets signed-in users change their own account. The mutations translate their arguments into a
 * partial account, and all pass through updateOwn, which checks the owner, stores the changes and
 * returns the user node.
 */
import type { Account } from "../../state/account";
import { POLICIES } from "../../state/policies";
import { type Caller, refusal } from "./caller";
import { userNode } from "./nodes";

function updateOwn(caller: Caller, id: string, changes: Partial<Account>) {
  const { account } = caller;
  if (account.id !== id) throw refusal("FORBIDDEN", "This is somebody else's account");
  caller.platform.accounts.update(account, changes);
  return userNode(caller, account);
}

export const accountMutations = (caller: Caller) => ({
  // A consent is stored as the policy's current version; a false or missing flag leaves the stored
  // one alone.
  acceptGdprAndTou: ({ id, gdpr, tou }: { id: string; gdpr?: boolean; tou?: boolean }) =>
    updateOwn(caller, id, {
      ...(gdpr && { gdpr: POLICIES.gdprVersion }),
      ...(tou && { tou: POLICIES.touVersion }),
    }),

  updateUser(
    changes: Partial<Account> & { id: string; questionnaire?: { occupation?: { value?: string } } },
  ) {
    // Splits off what isn't stored under its own name: the id selects the account, and the nested
    // occupation becomes a flat field, left out when it is undefined.
    const { id, questionnaire, ...names } = changes;
    const occupation = questionnaire?.occupation?.value;
    return updateOwn(caller, id, { ...names, ...(occupation !== undefined && { occupation }) });
  },

  updateUserEmailDetails: ({ userId, newsletter }: { userId: string; newsletter?: boolean }) =>
    updateOwn(caller, userId, newsletter === undefined ? {} : { newsletter }),
});
