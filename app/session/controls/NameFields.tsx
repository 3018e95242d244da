/*
 * Renders controlled fields for a first and a last name and keeps no state. An edit reports only
 * the field that changed, so the parent has to merge it into its own names.
 */
import { TextField } from "../../ui/controls/TextField";
import styles from "./NameFields.module.css";

interface Names {
  readonly firstName: string;
  readonly lastName: string;
}

interface NameFieldsProps {
  readonly value: Names;
  readonly onChange: (changes: Partial<Names>) => void;
  /**
   * Carries error messages under the same keys as the names, not names themselves.
   */
  readonly errors?: Partial<Names>;
}

export function NameFields({ value, onChange, errors }: NameFieldsProps) {
  return (
    <div className={styles.row}>
      <TextField
        label="First name"
        required
        autoComplete="given-name"
        autoCapitalize="words"
        error={errors?.firstName}
        value={value.firstName}
        onChange={(event) => onChange({ firstName: event.target.value })}
      />
      <TextField
        label="Last name"
        required
        autoComplete="family-name"
        autoCapitalize="words"
        error={errors?.lastName}
        value={value.lastName}
        onChange={(event) => onChange({ lastName: event.target.value })}
      />
    </div>
  );
}
