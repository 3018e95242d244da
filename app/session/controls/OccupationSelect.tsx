/*
 * Renders a controlled select for the occupation, with a placeholder for the empty string. The
 * placeholder is disabled, so a user can't return to it after choosing.
 */
import { ChevronDown } from "lucide-react";
import { type PointerEvent, useId } from "react";
import field from "../../ui/controls/TextField.module.css";
import styles from "./OccupationSelect.module.css";

const OCCUPATION_LABEL = "What kind of work do you do?";
/**
 * These texts are also the values passed to `onChange`, because the options have no separate
 * `value`. Rewording one changes what is saved, and a stored value that isn't listed matches no
 * option.
 */
const OCCUPATION_OPTIONS = [
  "Product Design",
  "Web Design",
  "Software Development",
  "Engineering (CAD)",
  "Marketing",
  "Project Management",
  "Leadership",
  "Research",
  "Educator",
  "Student",
  "Other",
];

interface OccupationSelectProps {
  readonly value: string;
  readonly onChange: (occupation: string) => void;
}

/** Focuses the option under the pointer, so that only one is marked, whether the keyboard or the pointer moved last. */
function markOption({ target }: PointerEvent<HTMLSelectElement>): void {
  // The target can be the select itself, which has no enclosing option; then nothing is focused.
  // `preventScroll` keeps the list from moving under the pointer.
  (target as Element).closest("option")?.focus({ preventScroll: true });
}

export function OccupationSelect({ value, onChange }: OccupationSelectProps) {
  const id = useId();
  return (
    <div className={field.field}>
      <label htmlFor={id}>{OCCUPATION_LABEL}</label>
      <div className={field.box}>
        <select
          id={id}
          className={styles.select}
          required
          value={value}
          data-empty={value === "" ? "" : undefined}
          onChange={(event) => onChange(event.target.value)}
          onPointerMove={markOption}
        >
          <option value="" disabled>
            Choose one
          </option>
          {OCCUPATION_OPTIONS.map((option) => (
            <option key={option}>{option}</option>
          ))}
        </select>
        <ChevronDown aria-hidden="true" />
      </div>
    </div>
  );
}
