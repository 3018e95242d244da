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
  const polling = useVerificationPolling({ enabled: !resend.isPending, onVerified: check.mutate });

  // Only the outcome of the last action shows.
  function checkNow(): void {
    resend.reset();
    check.mutate();
  }
  function sendAgain(): void {
    check.reset();
    resend.mutate();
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
      {check.isError && (
        <Notice tone="error">
          That address still isn’t confirmed. Check your inbox and spam folder, or send the email again.
        </Notice>
      )}
      {resend.isError && (
        <Notice tone="error">We couldn’t send the email. Check your connection and try again.</Notice>
      )}
      {resend.isSuccess && <Notice>Sent. It can take a minute to arrive.</Notice>}
    </AuthCard>
  );
}
