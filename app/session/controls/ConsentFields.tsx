/*
 * Renders the checkboxes for the policies and the newsletter, and decides whether the consent is
 * sufficient. The parent owns the value: a click hands it a full copy with one flag changed.
 * Callers must give `consentGiven` and `show` the same policies, or the check won't match the
 * boxes on screen.
 */
import type { SignupConsent } from "../../../shared/auth/native";
import { PRIVACY_URL, TERMS_URL } from "../../../shared/auth/urls";
import { Checkbox } from "../../ui/controls/Checkbox";
import { ExternalLink } from "../../ui/controls/ExternalLink";
import styles from "./ConsentFields.module.css";

export type ConsentValue = Required<SignupConsent>;

export const NO_CONSENT: ConsentValue = { tou: false, gdpr: false, mails: false };

/** The policies to accept; both by default. */
interface ShownPolicies {
  readonly terms?: boolean;
  readonly privacy?: boolean;
}

/** Whether every policy that is shown is accepted. */
export function consentGiven(value: ConsentValue, { terms = true, privacy = true }: ShownPolicies = {}) {
  // A hidden policy counts as accepted: with `terms` false, only `gdpr` matters. `mails` never
  // matters, as the newsletter is optional.
  return (value.tou || !terms) && (value.gdpr || !privacy);
}

interface PolicyLinkProps {
  readonly url: string;
  readonly name: string;
  readonly suffix?: string;
}

/** The end of a sentence, whose punctuation stays on the link's line. */
function PolicyLink({ url, name, suffix = "" }: PolicyLinkProps) {
  // With the suffix ", effective May 1", the comma stays with the link and " effective May 1." may
  // wrap. Without a suffix, the full stop stays with the link and nothing follows.
  const end = `${suffix}.`;
  return (
    <>
      <span className={styles.unbroken}>
        <ExternalLink url={url}>{name}</ExternalLink>
        {end[0]}
      </span>
      {end.slice(1)}
    </>
  );
}

interface ConsentFieldsProps {
  readonly value: ConsentValue;
  readonly onChange: (value: ConsentValue) => void;
  readonly show?: ShownPolicies & { readonly newsletter?: boolean };
  readonly termsSuffix?: string;
  readonly privacySuffix?: string;
}

export function ConsentFields(props: ConsentFieldsProps) {
  const { value, onChange, show = {}, termsSuffix, privacySuffix } = props;
  // An omitted entry keeps its default, so `{ newsletter: true }` still shows both policies.
  const { terms = true, privacy = true, newsletter = false } = show;
  const box = (flag: keyof ConsentValue) => ({
    checked: value[flag],
    // Copies the current value first, so that the other two flags survive.
    onChange: (event: { target: HTMLInputElement }) => onChange({ ...value, [flag]: event.target.checked }),
  });
  return (
    <div className={styles.boxes}>
      {terms && (
        <Checkbox required {...box("tou")}>
          I agree to the <PolicyLink url={TERMS_URL} name="Terms of Service" suffix={termsSuffix} />
        </Checkbox>
      )}
      {privacy && (
        <Checkbox required {...box("gdpr")}>
          I agree to the <PolicyLink url={PRIVACY_URL} name="Privacy Policy" suffix={privacySuffix} />
        </Checkbox>
      )}
      {newsletter && <Checkbox {...box("mails")}>Send me occasional product news. Optional.</Checkbox>}
    </div>
  );
}
