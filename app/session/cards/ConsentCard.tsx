/*
 * Asks the user to accept the policies that are still outstanding and passes the gate once the
 * acceptance is recorded. The session's consent determines both the wording and which checkboxes
 * show. The effective dates come from a separate query that the card doesn't wait for: until it
 * has data, or if it fails, the labels simply lack their suffix.
 */
import { useState } from "react";
import type { Consent } from "../../../shared/auth/session";
import { Notice } from "../../ui/feedback/Notice";
import { useAcceptConsent, usePolicies } from "../accountRequests";
import { ConsentFields, consentGiven, NO_CONSENT } from "../controls/ConsentFields";
import { LinkButton } from "../controls/LinkButton";
import { PrimaryButton } from "../controls/PrimaryButton";
import { AuthCard } from "./AuthCard";
import { useStep } from "./useStep";

const CHANGED = {
  terms: "Our terms of service have changed. Accept the current version to continue.",
  privacy: "Our privacy policy has changed. Accept the current version to continue.",
  both: "Our terms of service and privacy policy have changed. Accept the current versions to continue.",
};

export function headline({ status, terms, privacy }: Consent): { title: string; text: string } {
  if (status === "outdated") {
    // The flags say what is already accepted, so the changed policy is the other one: terms true
    // and privacy false gives "privacy", the reverse gives "terms", and both false gives "both".
    const changed = terms ? "privacy" : privacy ? "terms" : "both";
    return { title: "Review our updated policies", text: CHANGED[changed] };
  }
  return {
    title: "One more step",
    text: "Accept the terms of service and privacy policy to finish setting up your Orbiden account.",
  };
}

/** A policy's effective date, worded as the end of a sentence. */
export function effectiveSuffix(date?: string | null): string | undefined {
  // A missing date becomes an empty string, which parses to NaN like any malformed date, and the
  // label then gets no suffix.
  const time = Date.parse(date ?? "");
  if (Number.isNaN(time)) return undefined;
  // Uses the language of the runtime. A plain date such as "2025-03-01" is parsed as midnight UTC,
  // which is still February 28 in New York; formatted in UTC it stays March 1.
  const day = new Date(time).toLocaleDateString(undefined, {
    day: "numeric",
    month: "long",
    year: "numeric",
    timeZone: "UTC", // the date has no time, so any other zone could make it the day before
  });
  return `, effective ${day}`;
}

interface ConsentCardProps {
  readonly consent: Consent;
  readonly onAccepted: () => Promise<boolean>;
  readonly onSwitchAccount: () => void;
}

/** Asks for the policies that the user hasn't accepted in their current version. */
export function ConsentCard({ consent, onAccepted, onSwitchAccount }: ConsentCardProps) {
  const [value, setValue] = useState(NO_CONSENT);
  const { data: policies } = usePolicies();
  const accept = useAcceptConsent();
  // The acceptance must be recorded before `onAccepted` runs. `mutateAsync` rejects on failure,
  // which skips `onAccepted` and leaves the step to report the error.
  const step = useStep(async () => {
    await accept.mutateAsync();
    return onAccepted();
  });
  const { title, text } = headline(consent);
  // Inverts the flags from accepted to outstanding. The button's check and the visible fields both
  // use this value, so they can't disagree about what is being asked.
  const show = { terms: !consent.terms, privacy: !consent.privacy };
  return (
    <AuthCard
      title={title}
      lead={text}
      isBusy={step.isPending}
      onSubmit={step.mutate}
      action={
        <PrimaryButton
          type="submit"
          disabled={!consentGiven(value, show)}
          busy={step.isPending}
          busyLabel="Saving"
        >
          Accept and continue
        </PrimaryButton>
      }
      links={<LinkButton onClick={onSwitchAccount}>Sign in with a different account</LinkButton>}
    >
      {step.isError && (
        <Notice tone="error">We couldn’t record your acceptance. Check your connection and try again.</Notice>
      )}
      <ConsentFields
        value={value}
        onChange={setValue}
        show={show}
        termsSuffix={effectiveSuffix(policies?.touEffectiveAt)}
        privacySuffix={effectiveSuffix(policies?.gdprEffectiveAt)}
      />
    </AuthCard>
  );
}
