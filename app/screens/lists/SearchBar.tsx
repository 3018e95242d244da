/*
 * Keeps the typed text locally and copies it to the shared query once typing pauses. Changes also
 * flow the other way: a query set elsewhere replaces the text.
 */
import { Search, X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { IconButton } from "../../ui/controls/IconButton";
import { TextField } from "../../ui/controls/TextField";
import { useSearchStore } from "../data/projectSearch";
import styles from "./SearchBar.module.css";

const SEARCH_DEBOUNCE_MS = 300;

interface SearchBarProps {
  readonly placeholder: string;
  readonly fullWidth: boolean;
}

/** A search field that updates the query after a pause in typing. */
export function SearchBar({ placeholder, fullWidth }: SearchBarProps) {
  const { query, setQuery, clearQuery } = useSearchStore();
  const [text, setText] = useState(query);
  const [seenQuery, setSeenQuery] = useState(query);
  const field = useRef<HTMLInputElement>(null);
  // Comparing with the last query seen tells an outside change from typing; comparing with the
  // text would undo every keystroke.
  if (query !== seenQuery) {
    setSeenQuery(query);
    setText(query);
  }

  useEffect(() => {
    if (text === query) return;
    const timer = setTimeout(() => setQuery(text), SEARCH_DEBOUNCE_MS);
    // Each keystroke restarts the wait: typing at 0 and 200 ms updates the query once, at 500.
    return () => clearTimeout(timer);
  }, [text, query, setQuery]);

  // Skips the pause, and returns the focus to the field because the clear button disappears with
  // the text.
  function clear(): void {
    setText("");
    clearQuery();
    field.current?.focus();
  }

  return (
    <TextField
      ref={field}
      className={fullWidth ? styles.full : styles.bar}
      label={placeholder}
      isLabelHidden
      placeholder={placeholder}
      leading={<Search className={styles.icon} />}
      trailing={
        text.trim() !== "" && (
          <IconButton label="Clear search" className={styles.clear} onClick={clear}>
            <X />
          </IconButton>
        )
      }
      value={text}
      onChange={(event) => setText(event.target.value)}
      onKeyDown={({ key, nativeEvent }) => key === "Escape" && !nativeEvent.isComposing && clear()}
    />
  );
}
