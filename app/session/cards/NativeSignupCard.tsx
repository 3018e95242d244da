/*
 * Collects what is needed to create an account after a provider's sign-in: the names, an
 * occupation and the consent. The provider's names are only a starting point that the user can
 * edit. Submitting passes everything to `onCreate`, and the parent then reports progress and
 * failure through `isBusy` and `error`, so the entries survive a failed attempt while the card
 * stays mounted.
 */
import { useState } from "react";
import { Notice } from "../../ui/feedback/Notice";
import type { ProfileInput } from "../accountRequests";
import { ConsentFields, type ConsentValue, consentGiven, NO_CONSENT } from "../controls/ConsentFields";
import { LinkButton } from "../controls/LinkButton";
import { NameFields } from "../controls/NameFields";
import { OccupationSelect } from "../controls/OccupationSelect";
import { PrimaryButton } from "../controls/PrimaryButton";
import { AuthCard } from "./AuthCard";
import { providerName } from "./socialProviders";

interface NativeSignupCardProps {
  readonly provider: string;
  /** The user's name according to the provider. */
  readonly firstName: string;
  readonly lastName: string;
  readonly isBusy: boolean;
  readonly error: string | null;
  /**
   * The profile is complete by the time this is called: the submit button is disabled until then,
   * which in HTML also stops Enter from submitting the form.
   */
  readonly onCreate: (consent: ConsentValue, profile: Required<ProfileInput>) => void;
  readonly onCancel: () => void;
}

/** Creates an account for a user whom the provider knows and the platform doesn't. */
export function NativeSignupCard(props: NativeSignupCardProps) {
  const { provider, firstName, lastName, isBusy, error, onCreate, onCancel } = props;
  // The props count only on the first render; later changes to them don't overwrite what the user
  // has typed.
  const [names, setNames] = useState({ firstName, lastName });
  const [occupation, setOccupation] = useState("");
  const [consent, setConsent] = useState(NO_CONSENT);
  // The fields keep the raw text, so spaces can be typed freely, while the check and the
  // submission use the trimmed names. A name of only spaces becomes "" and counts as missing.
  const profile = { firstName: names.firstName.trim(), lastName: names.lastName.trim(), occupation };
  // Each value in `profile` must be non-empty, so a field added to that object becomes mandatory
  // too.
  const isComplete = consentGiven(consent) && Object.values(profile).every(Boolean);
  const name = providerName(provider);
  return (
    <AuthCard
      title="Create your account"
      lead={`There is no Orbiden account for that ${name} sign-in yet. Fill this in and we’ll create one.`}
      isBusy={isBusy}
      onSubmit={() => onCreate(consent, profile)}
      action={
        <PrimaryButton type="submit" disabled={!isComplete} busy={isBusy} busyLabel="Creating your account">
          Create account with {name}
        </PrimaryButton>
      }
      links={
        <LinkButton disabled={isBusy} onClick={onCancel}>
          Back to sign in
        </LinkButton>
      }
    >
      {error !== null && <Notice tone="error">{error}</Notice>}
      <NameFields value={names} onChange={(changes) => setNames({ ...names, ...changes })} />
      <OccupationSelect value={occupation} onChange={setOccupation} />
      <ConsentFields value={consent} onChange={setConsent} show={{ newsletter: true }} />
    </AuthCard>
  );
}
