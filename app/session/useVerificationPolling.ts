/*
 * Runs one interval for as long as the hook is enabled. A tick does nothing while a request is
 * open; otherwise it counts an attempt, asks the server and, on a yes, stops the interval before
 * it calls back. The count and flags live in the effect's closure, so each run of the effect
 * starts from zero.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { readVerification } from "../../shared/auth/session";
import { usePlatform } from "../platform/usePlatform";
import { unwrap } from "./accountRequests";

const VERIFICATION_QUERY = "{ user { emailDetails { verificationToken } } }";
const VERIFICATION_POLL_INTERVAL_MS = 5000;
const VERIFICATION_POLL_ATTEMPTS = 100;

interface VerificationPolling {
  readonly enabled: boolean;
  readonly onVerified: () => void;
}

/** Polls whether the user has verified their e-mail address, for about eight minutes. */
export function useVerificationPolling({ enabled, onVerified }: VerificationPolling): "polling" | "timedOut" {
  const { api } = usePlatform();
  const [state, setState] = useState<"polling" | "timedOut">("polling");
  // Keeps the callback out of the effect's dependencies: a new function on each render would
  // otherwise restart the interval and its count.
  const reportVerified = useEffectEvent(onVerified);

  useEffect(() => {
    if (!enabled) return;
    setState("polling");
    let attempts = 0;
    let isAsking = false;
    let isOver = false;

    async function isVerified(): Promise<boolean> {
      try {
        const { user } = unwrap<{ user: Record<string, unknown> | null }>(
          await api.graphql(VERIFICATION_QUERY),
        );
        return user !== null && readVerification(user);
      } catch {
        // A failed request counts as "not yet", but it has used up an attempt.
        return false;
      }
    }
    function stop(): void {
      // Clearing the interval can't stop a tick that awaits its reply, so this flag keeps a late
      // one from reporting.
      isOver = true;
      clearInterval(timer);
    }
    const timer = setInterval(async () => {
      if (isAsking) return;
      // Attempts 1 to 100 ask, and the 101st gives up. Skipped ticks don't count, so slow replies
      // lengthen the wait.
      if (++attempts > VERIFICATION_POLL_ATTEMPTS) {
        stop();
        setState("timedOut");
        return;
      }
      isAsking = true;
      const verified = await isVerified();
      isAsking = false;
      if (isOver || !verified) return;
      stop();
      reportVerified();
    }, VERIFICATION_POLL_INTERVAL_MS);
    return stop;
  }, [api, enabled]);

  return state;
}
