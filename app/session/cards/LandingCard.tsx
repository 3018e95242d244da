/*
 * Lists the sign-in methods and shows how the chosen one is getting on. The card keeps no sign-in
 * state itself: the props describe it, and the callbacks report what the user does. A sign-in in
 * the browser leaves the methods enabled and can be cancelled, whereas one inside the app disables
 * the social providers until it ends. The last method is marked in the markup, which is how
 * AuthCard finds the button to focus.
 */
import { KeyRound, Mail } from "lucide-react";
import type { ReactNode } from "react";
import { type LoginTarget, PRIVACY_URL } from "../../../shared/auth/urls";
import { useDownloads } from "../../downloads/useDownloads";
import { Button } from "../../ui/controls/Button";
import { ExternalLink } from "../../ui/controls/ExternalLink";
import { Notice } from "../../ui/feedback/Notice";
import { ButtonSpinner } from "../controls/ButtonSpinner";
import { LinkButton } from "../controls/LinkButton";
import { PrimaryButton } from "../controls/PrimaryButton";
import { AuthCard } from "./AuthCard";
import styles from "./LandingCard.module.css";
import { socialProviders } from "./socialProviders";

const TITLE = "Welcome to Orbiden";

interface LandingCardProps {
  /**
   * Null means that there is nothing to report; any other value shows the notice together with the
   * button for trying again.
   */
  readonly error: string | null;
  /** The platform has ended the last user's session. */
  readonly hasExpired: boolean;
  /** The user is signing in on the platform's own page. */
  readonly isWaiting: boolean;
  /** A provider's sign-in runs inside the app. */
  readonly isSigningIn: boolean;
  /** The method chosen last, which gets the focus back. */
  readonly lastTarget: LoginTarget;
  readonly onChoose: (target: LoginTarget) => void;
  readonly onTryAgain: () => void;
  /**
   * Offered only while `isWaiting`; a sign-in inside the app has no cancel link here.
   */
  readonly onCancel: () => void;
}

/** Downloads stay when a session expires, and when a sign-out fails to remove them. */
function LastUserNotice({ hasExpired }: Pick<LandingCardProps, "hasExpired">) {
  const { downloads } = useDownloads();
  // Either reason is enough for the notice, and each adds its own sentence. With no expired
  // session and one download, only the warning about downloads appears.
  if (!hasExpired && downloads.length === 0) return null;
  return (
    <Notice>
      {hasExpired && "Your session has ended. Sign in again to go on where you left off. "}
      {downloads.length > 0 && "Signing in to another account removes the downloads on this device."}
    </Notice>
  );
}

/** The list of sign-in methods. */
export function LandingCard(props: LandingCardProps) {
  const { error, hasExpired, isWaiting, isSigningIn, lastTarget, onChoose, onTryAgain, onCancel } = props;
  // Reduces the target to the id that its button has below: a social target gives its provider's
  // id, while the others give their kind, such as "email" or "sso".
  const lastMethod = lastTarget.kind === "social" ? lastTarget.provider : lastTarget.kind;
  // `data-main` is an empty string on one button and undefined on the others, because React leaves
  // out an undefined attribute and AuthCard's selector matches its mere presence. Email and single
  // sign-on stay enabled during a provider's sign-in, since only social targets are disabled.
  const method = (id: string, target: LoginTarget, icon: ReactNode, label: string) => (
    <Button
      key={id}
      wide
      data-main={id === lastMethod ? "" : undefined}
      disabled={isSigningIn && target.kind === "social"}
      onClick={() => onChoose(target)}
    >
      <span className={styles.method}>
        {icon}
        {label}
      </span>
    </Button>
  );
  // An error replaces the sentence about the expired session but not the warning about downloads,
  // which still matters for the next attempt. While the user is busy in the browser, the whole
  // notice gives way to the progress line.
  return (
    <AuthCard
      title={TITLE}
      links={
        <ExternalLink className={styles.privacy} url={PRIVACY_URL}>
          Privacy Policy
        </ExternalLink>
      }
    >
      {error !== null && (
        <>
          <Notice tone="error">{error}</Notice>
          <PrimaryButton onClick={onTryAgain}>Try again</PrimaryButton>
        </>
      )}
      {!isWaiting && <LastUserNotice hasExpired={hasExpired && error === null} />}
      {isWaiting && (
        <div className={styles.progress}>
          <span role="status">
            <ButtonSpinner>Complete this in the browser, then return here.</ButtonSpinner>
          </span>
          <LinkButton onClick={onCancel}>Cancel</LinkButton>
        </div>
      )}
      {isSigningIn && (
        <div className={styles.progress} role="status">
          <ButtonSpinner>Signing you in</ButtonSpinner>
        </div>
      )}
      <div className={styles.methods}>
        {socialProviders.map(({ id, label, Icon }) =>
          method(id, { kind: "social", provider: id }, <Icon />, label),
        )}
      </div>
      <div className={styles.methods}>
        {method("email", { kind: "email" }, <Mail />, "Use email")}
        {method("sso", { kind: "sso" }, <KeyRound />, "Use single sign-on")}
      </div>
    </AuthCard>
  );
}
