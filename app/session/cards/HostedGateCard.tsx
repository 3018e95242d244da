/*
 * Opens a hosted page and finds out afterwards whether the user has finished there. The same check
 * runs in two ways: from the button, and silently whenever the user comes back to the app. Only
 * the button's check reports that something is outstanding, because a user who just glances back
 * hasn't claimed to be done.
 */
import { useMutation } from "@tanstack/react-query";
import { useEffect, useEffectEvent, useState } from "react";
import { PLATFORM_DOMAIN } from "../../../shared/platformDomain";
import { Notice } from "../../ui/feedback/Notice";
import { ButtonSpinner } from "../controls/ButtonSpinner";
import { LinkButton } from "../controls/LinkButton";
import { PrimaryButton } from "../controls/PrimaryButton";
import { AuthCard } from "./AuthCard";
import { useStep } from "./useStep";

interface HostedGateCardProps {
  readonly url: string;
  readonly onOpen: (url: string) => Promise<void>;
  readonly onResolved: () => Promise<boolean>;
  readonly onSwitchAccount: () => void;
}

/** Sends the user to a hosted page for a gate that the app can't handle itself. */
export function HostedGateCard({ url, onOpen, onResolved, onSwitchAccount }: HostedGateCardProps) {
  // Kept apart from the mutation's own error, which is reset when a new attempt starts. The notice
  // thus stays in place, hidden while the page is opening, until an attempt succeeds.
  const [isUnopened, setUnopened] = useState(false);
  // Once set, it stays set for as long as the card is mounted; the notice is merely hidden during
  // another check.
  const [isOutstanding, setOutstanding] = useState(false);
  const open = useMutation({
    networkMode: "always",
    mutationFn: () => onOpen(url),
    onSuccess: () => setUnopened(false),
    onError: () => setUnopened(true),
  });
  const check = useStep(onResolved);
  const silentCheck = useStep(onResolved);
  // Either check shows the spinner, but only the button's own check disables the button. The user
  // can therefore still press it, and get an answer, during a silent check.
  const isChecking = check.isPending || silentCheck.isPending;

  // An effect event reads the values of the latest render, although the listeners below are added
  // only once. A plain closure would see the first `isChecking` forever.
  const checkOnReturn = useEffectEvent(() => {
    // `visibilitychange` also fires when the app is hidden, which the first test filters out. The
    // second avoids starting a silent check while another is known to be running.
    if (document.visibilityState === "visible" && !isChecking) silentCheck.mutate();
  });
  useEffect(() => {
    const listener = () => checkOnReturn();
    document.addEventListener("visibilitychange", listener);
    window.addEventListener("focus", listener); // a window that was only partly covered stays visible
    // Removal needs the same function that was added, hence the shared `listener`.
    return () => {
      document.removeEventListener("visibilitychange", listener);
      window.removeEventListener("focus", listener);
    };
  }, []);

  return (
    <AuthCard
      title="One more step"
      lead={`Orbiden needs something else from your account before you can start. Finish up on ${PLATFORM_DOMAIN} and come straight back — we’ll pick up where you left off.`}
      action={<PrimaryButton onClick={() => open.mutate()}>Continue on {PLATFORM_DOMAIN}</PrimaryButton>}
      links={
        <>
          <LinkButton
            disabled={check.isPending}
            onClick={() => check.mutate(undefined, { onError: () => setOutstanding(true) })}
          >
            {isChecking ? <ButtonSpinner>Checking</ButtonSpinner> : "I've finished"}
          </LinkButton>
          <LinkButton onClick={onSwitchAccount}>Sign in with a different account</LinkButton>
        </>
      }
    >
      {isUnopened && (
        <Notice tone="error" isHidden={open.isPending}>
          We couldn’t open that page. Check your connection and try again.
        </Notice>
      )}
      {isOutstanding && (
        <Notice tone="error" isHidden={check.isPending}>
          That’s still outstanding. Open the page again and complete every step it asks for.
        </Notice>
      )}
    </AuthCard>
  );
}
