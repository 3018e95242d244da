import type { ApiContext } from "../apiContext";

export const userOperations = {
  /** Without the user's API tokens; undefined when nobody is signed in. */
  getCurrentUser({ app }: ApiContext) {
    const loggedUser = app.getLoggedUser();
    if (!loggedUser) return undefined;
    const { tokens: _, ...user } = loggedUser;
    return user;
  },

  /** The host's own id for the visitor, which later usage events carry. */
  setExternalUuid({ app }: ApiContext, { externalUuid }: { readonly externalUuid: string }): void {
    app.getLogger()?.setExternalUuid(externalUuid);
  },
};
