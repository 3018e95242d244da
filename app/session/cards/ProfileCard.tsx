/*
 * Collects the name and occupation of a signed-in user, starting from what the profile already
 * holds. Submitting runs one step: the details are saved, then `onSaved` tells whether the user
 * has passed. A rejected save and an answer of false end in the same error notice, because
 * `useStep` turns false into a failure.
 */
import { useState } from "react";
import type { Profile } from "../../../shared/auth/session";
import { Notice } from "../../ui/feedback/Notice";
import { useUpdateProfile } from "../accountRequests";
import { LinkButton } from "../controls/LinkButton";
import { NameFields } from "../controls/NameFields";
import { OccupationSelect } from "../controls/OccupationSelect";
import { PrimaryButton } from "../controls/PrimaryButton";
import { AuthCard } from "./AuthCard";
import { useStep } from "./useStep";

interface ProfileCardProps {
  readonly profile: Profile;
  readonly onSaved: () => Promise<boolean>;
  readonly onSwitchAccount: () => void;
}

export function ProfileCard({ profile, onSaved, onSwitchAccount }: ProfileCardProps) {
  // The profile only seeds this state, so a later change of the prop doesn't overwrite what was
  // typed.
  const [names, setNames] = useState({
    firstName: profile.firstName ?? "",
    lastName: profile.lastName ?? "",
  });
  const [occupation, setOccupation] = useState(profile.occupation ?? "");
  const update = useUpdateProfile();
  const step = useStep(async () => {
    // `mutateAsync` rejects if the save fails, so `onSaved` runs only after a successful one.
    await update.mutateAsync({ ...names, occupation });
    return onSaved();
  });
  // A name of spaces alone counts as missing, but the names are passed on as typed.
  const isComplete = Boolean(names.firstName.trim() && names.lastName.trim() && occupation);
  return (
    <AuthCard
      title="Complete your profile"
      lead="Orbiden needs a few details before you can start. This is the same information the website asks for when you create an account."
      isBusy={step.isPending}
      onSubmit={step.mutate}
      action={
        <PrimaryButton type="submit" disabled={!isComplete} busy={step.isPending} busyLabel="Saving">
          Save and continue
        </PrimaryButton>
      }
      links={<LinkButton onClick={onSwitchAccount}>Sign in with a different account</LinkButton>}
    >
      {step.isError && (
        <Notice tone="error">We couldn’t save your details. Check your connection and try again.</Notice>
      )}
      <NameFields value={names} onChange={(changes) => setNames({ ...names, ...changes })} />
      <OccupationSelect value={occupation} onChange={setOccupation} />
    </AuthCard>
  );
}
