/*
 * Creates one sign-in flow for as long as the screen is mounted and picks, on each render, the one
 * card that fits the current state. The auth store supplies the pending session and the hosted
 * page's address, while the flow's own store supplies the form, the error and the progress flags.
 * The tests in NextCard return at the first match, so their order is the priority among the cards.
 * Cards report back through the flow's callbacks, and the store changes that follow choose the
 * next card.
 */
import { useLayoutEffect, useState } from "react";
import { useStore } from "zustand";
import { useBackButton } from "../platform/phone/useBackButton";
import { usePlatform } from "../platform/usePlatform";
import { AuthLayout } from "./AuthLayout";
import { useApplyOccupation } from "./accountRequests";
import { useAuthStore } from "./authStore";
import { ConsentCard } from "./cards/ConsentCard";
import { EmailAuthCard } from "./cards/EmailAuthCard";
import { HostedGateCard } from "./cards/HostedGateCard";
import { LandingCard } from "./cards/LandingCard";
import { NativeSignupCard } from "./cards/NativeSignupCard";
import { ProfileCard } from "./cards/ProfileCard";
import { VerifyEmailCard } from "./cards/VerifyEmailCard";
import { errorCopy } from "./errorCopy";
import { pendingGate } from "./gates";
import { SignInFlow } from "./signInFlow";
import { useAuth } from "./useAuth";

/** The screen shown while nobody is signed in: the sign-in methods and the gates that follow them. */
export function AuthScreen() {
  const { auth } = usePlatform();
  const session = useAuth();
  const applyOccupation = useApplyOccupation();
  // The initializer keeps one flow across renders. Building it in the render body would replace
  // its store each time and run the listening effect again. The flow holds on to the arguments of
  // the first render.
  const [flow] = useState(() => new SignInFlow(auth, session, applyOccupation));
  // Before the host learns that this screen shows: it may have a message from the link that started the app.
  useLayoutEffect(() => flow.listen(), [flow]);
  return (
    <AuthLayout>
      <NextCard flow={flow} />
    </AuthLayout>
  );
}

/** The card of the first gate that the user hasn't passed. */
function NextCard({ flow }: { readonly flow: SignInFlow }) {
  const { auth } = usePlatform();
  const { pendingSession, hostedGateUrl, hasExpired } = useAuthStore();
  const state = useStore(flow.store);
  // While the flow is completing a sign-in, the pending session counts as absent. No gate card can
  // then appear, even if the session still lacks consent; the sign-up, email or landing card shows
  // instead.
  const session = state.isCompleting ? null : pendingSession;
  const gate = session && pendingGate(session);
  const error = state.error && errorCopy(state.error);
  const { signup } = state;
  // These are taken off the flow and called without it, so they must work without a `this` from
  // the call. The same goes for the flow's methods that are passed as props below.
  const { isThrough, switchAccount } = flow;
  useBackButton(() => {
    // Back does nothing during a provider's sign-in, so the form can't disappear while its request
    // is running.
    if (!state.isSigningIn) flow.leaveForm();
  });

  // An address takes precedence over the computed gate: a session that has one goes to the hosted
  // page even when `gate` is "consent".
  if (session && hostedGateUrl) {
    return (
      <HostedGateCard
        url={hostedGateUrl}
        onOpen={auth.openHostedPage}
        onResolved={isThrough}
        onSwitchAccount={switchAccount}
      />
    );
  }
  if (signup) {
    return (
      <NativeSignupCard
        {...signup}
        isBusy={state.isSigningIn}
        error={error}
        onCreate={(consent, profile) => flow.signUp(signup.provider, consent, profile)}
        onCancel={flow.leaveForm}
      />
    );
  }
  if (session && gate === "consent") {
    return <ConsentCard consent={session.consent} onAccepted={isThrough} onSwitchAccount={switchAccount} />;
  }
  if (session && gate === "profile") {
    return <ProfileCard profile={session.profile} onSaved={isThrough} onSwitchAccount={switchAccount} />;
  }
  if (session && gate === "verify") {
    return <VerifyEmailCard email={session.email} onVerified={isThrough} onSwitchAccount={switchAccount} />;
  }
  // Needs the platform's support as well as the flag. Without `nativeEmail` the landing card
  // shows.
  if (state.showsEmailForm && auth.nativeEmail) {
    return (
      <EmailAuthCard
        onSubmit={auth.nativeEmail}
        onAuthenticated={flow.completeProfile}
        onBack={flow.leaveForm}
        onForgotPassword={flow.resetPassword}
        describe={({ code, message }) => errorCopy({ kind: "native", code, message })}
        savedPasswords={auth}
      />
    );
  }
  return (
    <LandingCard
      error={error}
      hasExpired={hasExpired}
      isWaiting={state.isWaiting}
      isSigningIn={state.isSigningIn}
      lastTarget={flow.lastTarget}
      onChoose={flow.choose}
      onTryAgain={flow.tryAgain}
      onCancel={flow.cancel}
    />
  );
}
