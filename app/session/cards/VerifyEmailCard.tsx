/*
 * Holds the user until the email address is confirmed. The button calls `checkNow`, and the
 * polling hook receives the same function, so both lead to the one `check` step and its pending
 * state. Sending the email again is a separate mutation with its own result. The two state values
 * remember how the last attempts ended, while the pending flags hide old notices during a new
 * attempt.
 */
import { useState } from "react";
import { Notice } from "../../ui/feedback/Notice";
import { useResendVerification } from "../accountRequests";
import { LinkButton } from "../controls/LinkButton";
import { PrimaryButton } from "../controls/PrimaryButton";
import { useVerificationPolling } from "../useVerificationPolling";
import { AuthCard } from "./AuthCard";
import { useStep } from "./useStep";

interface VerifyEmailCardProps {
  readonly email?: string;
  readonly onVerified: () => Promise<boolean>;
  readonly onSwitchAccount: () => void;
}

export function VerifyEmailCard({ email, onVerified, onSwitchAccount }: VerifyEmailCardProps) {
  const check = useStep(onVerified);
  const resend = useResendVerification();
  // Polling is enabled only while no email is being sent. `checkNow` can be passed before its
  // declaration because function declarations are hoisted.
  const polling = useVerificationPolling({ enabled: !resend.isPending, onVerified: checkNow });
  // Stays true after the first failed check; the notice is hidden, not removed, while the next
  // check runs.
  const [isUnconfirmed, setUnconfirmed] = useState(false);
  // Null until a resend has finished, then the latest outcome, so at most one of its two notices
  // is rendered.
  const [letter, setLetter] = useState<"sent" | "unsent" | null>(null);

  function checkNow(): void {
    // A check that throws and one that returns false both end here, because `useStep` throws on
    // false.
    check.mutate(undefined, { onError: () => setUnconfirmed(true) });
  }
  function sendAgain(): void {
    resend.mutate(undefined, { onSuccess: () => setLetter("sent"), onError: () => setLetter("unsent") });
  }

  return (
    <AuthCard
      title="Verify your email"
      lead={
        <>
          Open the link we sent to <strong>{email ?? "your email address"}</strong> to activate your Orbiden
          account. You can leave this screen open — we’ll let you in as soon as it’s confirmed.
        </>
      }
      action={
        <PrimaryButton busy={check.isPending} busyLabel="Checking" onClick={checkNow}>
          I've verified my email
        </PrimaryButton>
      }
      links={
        <>
          <LinkButton disabled={resend.isPending} onClick={sendAgain}>
            {resend.isPending ? "Sending..." : "Send the email again"}
          </LinkButton>
          <LinkButton onClick={onSwitchAccount}>Sign in with a different account</LinkButton>
        </>
      }
    >
      {polling === "timedOut" && (
        <Notice tone="error">We stopped checking for now. Tap below once you’ve opened the link.</Notice>
      )}
      {isUnconfirmed && (
        <Notice tone="error" isHidden={check.isPending}>
          That address still isn’t confirmed. Check your inbox and spam folder, or send the email again.
        </Notice>
      )}
      {letter === "unsent" && (
        <Notice tone="error" isHidden={resend.isPending}>
          We couldn’t send the email. Check your connection and try again.
        </Notice>
      )}
      {letter === "sent" && (
        <Notice isHidden={resend.isPending}>Sent. It can take a minute to arrive.</Notice>
      )}
    </AuthCard>
  );
}
