import { useEffect, useState } from "react";
import { fitFileName } from "../../shared/fitFileName";
import { usePlatform } from "../platform/usePlatform";

const UNNAMED_FILE = 'a[download=""][href^="blob:"]';
const NOTE_MS = 4000;

/**
 * Names the pictures that a project takes, which the engine saves without a name. Returns what to say of a file for some
 * seconds after it was saved.
 */
export function useSavedFiles(projectName: string): string | null {
  const { system } = usePlatform();
  const [note, setNote] = useState<{ readonly text: string } | null>(null);

  useEffect(() => {
    const nameFile = ({ target }: MouseEvent) => {
      if (!(target instanceof HTMLAnchorElement && target.matches(UNNAMED_FILE))) return;
      const day = new Date().toLocaleDateString("sv"); // as in 2026-05-11
      const ending = ` ${day}.png`;
      target.download = fitFileName(projectName + ending, ending);
      setNote(null); // one from the last picture would hide that this one is saved too
    };
    document.addEventListener("click", nameFile, true);
    return () => document.removeEventListener("click", nameFile, true);
  }, [projectName]);

  useEffect(
    () =>
      system.onFileSaved?.((folder) =>
        setNote({ text: folder === null ? "The file was not saved." : `Saved to ${folder}` }),
      ),
    [system],
  );

  useEffect(() => {
    if (!note) return;
    const timer = setTimeout(() => setNote(null), NOTE_MS);
    return () => clearTimeout(timer);
  }, [note]);

  return note?.text ?? null;
}
