/*
 * Signs in or creates an account with one form, whose `mode` decides between the two. Submitting
 * checks the fields locally, then sends the request; success leads to `onAuthenticated`, while a
 * failure either switches the mode or becomes a message. The entries live in this component, above
 * the card that is keyed by mode, so they survive a switch.
 */
import { useEffect, useRef, useState } from "react";
import type { NativeAuthFailure, NativeAuthRequest, NativeAuthResult } from "../../../shared/auth/native";
import type { PlatformBridge } from "../../platform/platformBridge";
import { TextField } from "../../ui/controls/TextField";
import { Notice } from "../../ui/feedback/Notice";
import type { ProfileInput } from "../accountRequests";
import { ConsentFields, consentGiven } from "../controls/ConsentFields";
import { LinkButton } from "../controls/LinkButton";
import { NameFields } from "../controls/NameFields";
import { OccupationSelect } from "../controls/OccupationSelect";
import { PrimaryButton } from "../controls/PrimaryButton";
import { AuthCard } from "./AuthCard";
import {
  EMPTY_FORM,
  type EmailForm,
  type EmailFormErrors,
  fillFromSavedPassword,
  findErrors,
  toRequest,
} from "./emailForm";

interface EmailAuthCardProps {
  readonly onSubmit: (request: NativeAuthRequest) => Promise<NativeAuthResult>;
  /** Called once the platform has accepted the user, with the profile data of a sign-up. */
  readonly onAuthenticated: (profile?: ProfileInput) => Promise<NativeAuthResult>;
  readonly onBack: () => void;
  readonly onForgotPassword: () => void;
  readonly describe: (failure: NativeAuthFailure) => string;
  /**
   * Either method may be absent on a platform, so each use checks first.
   */
  readonly savedPasswords: Pick<PlatformBridge["auth"], "requestSavedPassword" | "savePassword">;
}

/** Signs in, or creates an account, with an e-mail address and a password. */
export function EmailAuthCard(props: EmailAuthCardProps) {
  const { onSubmit, onAuthenticated, onBack, onForgotPassword, describe, savedPasswords } = props;
  const [form, setForm] = useState(EMPTY_FORM);
  const [errors, setErrors] = useState<EmailFormErrors>({});
  const [message, setMessage] = useState<string | null>(null);
  const [isSubmitting, setSubmitting] = useState(false);
  // Limits the request for a saved password to one per mounted card, however often the mode
  // changes. It is a ref because changing it needn't render anything.
  const hasAskedForPassword = useRef(false);
  const isSignup = form.mode === "signup";

  // Merges into the latest form instead of the rendered one, so that changes made in quick
  // succession don't undo each other.
  const change = (changes: Partial<EmailForm>) => setForm((current) => ({ ...current, ...changes }));

  useEffect(() => {
    // Saved passwords are of use for signing in only. If the form is in sign-up mode at first, the
    // request waits for the switch to sign-in.
    if (isSignup || hasAskedForPassword.current || !savedPasswords.requestSavedPassword) return;
    // Set before the request starts, so that a second run of the effect can't ask again while the
    // first answer is outstanding.
    hasAskedForPassword.current = true;
    // The answer may arrive after the user has begun to type, so it is combined with the form as
    // it is by then.
    void savedPasswords
      .requestSavedPassword()
      .then((saved) => setForm((current) => fillFromSavedPassword(current, saved)));
  }, [isSignup, savedPasswords]);

  // Without a reason the old message goes away, and the field errors go too, since they were found
  // for the other mode. The link calls this through an arrow function, which keeps the click event
  // from being taken for the reason.
  function switchMode(reason: string | null = null): void {
    change({ mode: isSignup ? "login" : "signup" });
    setErrors({});
    setMessage(reason);
  }

  async function send(request: NativeAuthRequest): Promise<void> {
    // A call that throws becomes an ordinary failure, so it reaches the user through `describe`
    // like the others.
    const result = await onSubmit(request).catch(
      (): NativeAuthResult => ({ ok: false, code: "authentication_failed" }),
    );
    if (result.ok) {
      const { email: username, password } = request;
      // Awaited before `onAuthenticated`, which can lead to this card being replaced. A request
      // without an email or password saves nothing.
      if (username && password) await savedPasswords.savePassword?.({ username, password });
      // `isSignup` still has its value from the moment of submitting, and the mode link is
      // disabled until the request ends. A sign-in passes no profile.
      const entry = await onAuthenticated(isSignup ? { occupation: form.occupation } : undefined);
      // Accepted credentials aren't the end: completing the sign-in can fail as well, and the form
      // then stays with a message.
      if (!entry.ok) setMessage(describe(entry));
    } else if (result.code === "account_not_found" && !isSignup) {
      // Only a sign-in switches on this code, and only a sign-up on the one below. In the other
      // mode the code becomes a plain message, so the form can't flip back and forth. The email
      // and password stay filled in.
      switchMode("We couldn't find that account. Create one below.");
    } else if (result.code === "email_already_exists" && isSignup) {
      switchMode("That email already has an account. Sign in instead.");
    } else setMessage(describe(result));
  }

  function submit(): void {
    const found = findErrors(form);
    // Has to happen synchronously: AuthCard flushes this update and then looks for fields marked
    // invalid to focus the first one. An empty result also clears the marks of the previous
    // attempt.
    setErrors(found);
    if (Object.keys(found).length > 0) return;
    setMessage(null);
    setSubmitting(true);
    // Not awaited, so AuthCard can move the focus at once. `finally` enables the fields again
    // whatever the outcome.
    void send(toRequest(form)).finally(() => setSubmitting(false));
  }

  // The key mounts a new card when the mode changes. The focused control disappears with the old
  // one, so AuthCard's effect moves the focus into the new form. The sign-up button stays disabled
  // until consent and occupation are given, whereas the sign-in button relies on the check at
  // submit.
  return (
    <AuthCard
      key={form.mode}
      title={isSignup ? "Create your account" : "Sign in with email"}
      isBusy={isSubmitting}
      onSubmit={submit}
      action={
        <PrimaryButton
          type="submit"
          disabled={isSignup && !(consentGiven(form.consent) && form.occupation)}
          busy={isSubmitting}
          busyLabel={isSignup ? "Creating your account" : "Signing in"}
        >
          {isSignup ? "Create account" : "Sign in"}
        </PrimaryButton>
      }
      links={
        <>
          {!isSignup && <LinkButton onClick={onForgotPassword}>Forgot your password?</LinkButton>}
          <LinkButton disabled={isSubmitting} onClick={() => switchMode()}>
            {isSignup ? "Already have an account? Sign in" : "New to Orbiden? Create an account"}
          </LinkButton>
          <LinkButton onClick={onBack}>Back to all sign-in options</LinkButton>
        </>
      }
    >
      {message !== null && <Notice tone="error">{message}</Notice>}
      {isSignup && <NameFields value={form} onChange={change} errors={errors} />}
      <TextField
        label="Email"
        type="email"
        required
        inputMode="email"
        autoComplete="username"
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        error={errors.email}
        value={form.email}
        onChange={(event) => change({ email: event.target.value })}
      />
      <TextField
        label="Password"
        type="password"
        required
        autoComplete={isSignup ? "new-password" : "current-password"}
        error={errors.password}
        value={form.password}
        onChange={(event) => change({ password: event.target.value })}
      />
      {isSignup && (
        <>
          <OccupationSelect value={form.occupation} onChange={(occupation) => change({ occupation })} />
          <ConsentFields
            value={form.consent}
            onChange={(consent) => change({ consent })}
            show={{ newsletter: true }}
          />
        </>
      )}
    </AuthCard>
  );
}
