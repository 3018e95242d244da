/*
 * Sends the account queries and changes of the sign-in gates through the platform's GraphQL
 * bridge. Replies that matter pass through `unwrap`, which turns a reported error into an
 * exception, so that a query or mutation counts as failed. The consent and profile mutations take
 * the user's id from the pending session in the auth store, so they work just while a session is
 * held at a gate. The function from `useApplyOccupation` gets the id from its caller instead and
 * keeps failures to itself.
 */
import { useMutation, useQuery } from "@tanstack/react-query";
import type { PlatformBridge } from "../platform/platformBridge";
import { usePlatform } from "../platform/usePlatform";
import { useAuthStore } from "./authStore";

const POLICIES_QUERY = "{ policies { gdprVersion touVersion gdprEffectiveAt touEffectiveAt } }";
const ACCEPT_MUTATION =
  "mutation AcceptGdprAndTou($id: UUID!, $gdpr: Boolean, $tou: Boolean) { acceptGdprAndTou(id: $id, gdpr: $gdpr, tou: $tou) { id } }";
const UPDATE_USER_MUTATION =
  "mutation UpdateUser($id: UUID!, $firstName: String, $lastName: String, $username: String, $questionnaire: QuestionnaireInputObjectType) { updateUser(id: $id, firstName: $firstName, lastName: $lastName, username: $username, questionnaire: $questionnaire) { id } }";
const UPDATE_EMAIL_DETAILS_MUTATION =
  "mutation UpdateUserEmailDetails($userId: UUID!, $newsletter: Boolean) { updateUserEmailDetails(userId: $userId, newsletter: $newsletter) { id } }";

/**
 * One hour: 3,600,000 ms / 60,000 = 60 minutes. Within it, a card that mounts again reuses the
 * cached policies without a new request.
 */
const POLICIES_STALE_MS = 3_600_000;

/** The profile data that a user enters. */
export interface ProfileInput {
  readonly firstName?: string;
  readonly lastName?: string;
  readonly occupation?: string;
}

interface Policies {
  readonly gdprVersion: number;
  readonly touVersion: number;
  readonly gdprEffectiveAt?: string | null;
  readonly touEffectiveAt?: string | null;
}

/** The data of a GraphQL response. */
export function unwrap<T>(response: unknown): T {
  // A GraphQL call can resolve and still carry errors in its body, so awaiting it isn't enough. A
  // null response becomes an empty object and ends in the empty-response error below.
  const { data, errors } = (response ?? {}) as { data?: T | null; errors?: readonly { message: string }[] };
  // Errors win over partial data, and only the first message is kept.
  if (errors?.length) throw new Error(errors[0].message);
  if (data === null || data === undefined) throw new Error("The server returned an empty response.");
  return data;
}

async function saveOccupation(api: PlatformBridge["api"], id: string, occupation: string): Promise<void> {
  // The name variables are left out, not sent as empty strings, so this request carries no value
  // for them.
  const questionnaire = { occupation: { value: occupation } };
  unwrap(await api.graphql(UPDATE_USER_MUTATION, { id, questionnaire }));
}

/** Saves the given names, and the user name composed of them. */
async function saveNames(api: PlatformBridge["api"], id: string, first = "", last = ""): Promise<void> {
  const names = { firstName: first.trim(), lastName: last.trim() };
  const username = [names.firstName, names.lastName].filter(Boolean).join(" ");
  // Blank values are dropped, so an empty field is never sent as a new name. For example, " Ada "
  // and "" give firstName "Ada" and username "Ada", with no lastName at all.
  const given = Object.entries({ ...names, username }).filter(([, name]) => name !== "");
  // With both names blank there is nothing to save, and no request is made.
  if (given.length > 0) unwrap(await api.graphql(UPDATE_USER_MUTATION, { id, ...Object.fromEntries(given) }));
}

export function usePolicies() {
  const { api } = usePlatform();
  return useQuery({
    queryKey: ["policies"],
    queryFn: async () => unwrap<{ policies: Policies }>(await api.graphql(POLICIES_QUERY)).policies,
    staleTime: POLICIES_STALE_MS,
    retry: 1,
  });
}

/** Accepts both policies, whichever of them is outstanding. */
export function useAcceptConsent() {
  const { api } = usePlatform();
  // React Query would by default pause a mutation while the device is offline. "always" runs it
  // anyway, so that it can fail and the card can show an error instead of staying busy.
  return useMutation({
    networkMode: "always",
    async mutationFn() {
      // Read when the mutation runs, not when the component renders, so the id belongs to the
      // session that is pending at that moment.
      const { pendingSession } = useAuthStore.getState();
      if (!pendingSession) throw new Error("Cannot accept policies without a pending session");
      // Sends true for both policies, even if one was accepted before.
      unwrap(await api.graphql(ACCEPT_MUTATION, { id: pendingSession.id, gdpr: true, tou: true }));
    },
  });
}

export function useUpdateProfile() {
  const { api } = usePlatform();
  return useMutation({
    networkMode: "always",
    async mutationFn(input: Required<ProfileInput> & { readonly newsletter?: boolean }) {
      const { pendingSession } = useAuthStore.getState();
      if (!pendingSession) throw new Error("Cannot update a profile without a pending session");
      const { id } = pendingSession;
      // The requests run one after the other, and a failure here rejects the mutation before the
      // names are sent. Trying again repeats both.
      await saveOccupation(api, id, input.occupation);
      await saveNames(api, id, input.firstName, input.lastName);
      // Undefined means that there is no choice to save; false is a choice and is sent.
      if (input.newsletter === undefined) return;
      // Neither a rejected call nor errors in the reply count here: the newsletter choice must not
      // hold the user at the gate once the profile is saved.
      await api
        .graphql(UPDATE_EMAIL_DETAILS_MUTATION, { userId: id, newsletter: input.newsletter })
        .catch(() => {});
    },
  });
}

/** Saves a new user's profile. The profile gate asks again for anything that fails to save. */
export function useApplyOccupation() {
  const { api } = usePlatform();
  return async (userId: string, { occupation = "", firstName, lastName }: ProfileInput): Promise<void> => {
    try {
      // One `try` covers both saves, so a failure here also skips the names. The promise resolves
      // either way, and the caller can't tell the difference.
      if (occupation.trim()) await saveOccupation(api, userId, occupation.trim());
      await saveNames(api, userId, firstName, lastName);
    } catch {
      // the gate remains
    }
  };
}

export function useResendVerification() {
  const { auth } = usePlatform();
  return useMutation({ networkMode: "always", mutationFn: () => auth.resendVerification() });
}
