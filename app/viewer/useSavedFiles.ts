import { useEffect } from "react";
import { usePlatform } from "../platform/usePlatform";

const UNNAMED_FILE = 'a[download=""][href^="blob:"]';

/** Names the pictures that a project takes, which the engine saves without a name, and reports saved files. */
export function useSavedFiles(projectName: string, setNotice: (text: string | null) => void): void {
  const { system } = usePlatform();

  useEffect(() => {
    const nameFile = ({ target }: MouseEvent) => {
      if (!(target instanceof HTMLAnchorElement && target.matches(UNNAMED_FILE))) return;
      const day = new Date().toLocaleDateString("sv"); // as in 2026-05-11
      target.download = `${projectName} ${day}.png`;
      setNotice(null); // one from the last picture would hide that this one is saved too
    };
    document.addEventListener("click", nameFile, true);
    return () => document.removeEventListener("click", nameFile, true);
  }, [projectName, setNotice]);

  useEffect(
    () =>
      system.onFileSaved?.((folder) =>
        setNotice(folder === null ? "The file could not be saved." : `Saved to ${folder}`),
      ),
    [system, setNotice],
  );
}
