import { useEffect } from "react";
import { untilPageEnds } from "../../lib/untilPageEnds";
import { isDesktopShell } from "../../platform/shellKind";

const KEY = "qelt-open-project";

/**
 * Stores the name of the project on show for as long as it is. A page that the project crashes or hangs leaves the
 * entry to the page that the host loads next.
 */
export function useOpenProjectMark(name: string): void {
  useEffect(() => {
    if (!isDesktopShell()) return;
    sessionStorage.setItem(KEY, name);
    return untilPageEnds(clearEndedProject);
  }, [name]);
}

/** The project that the page before this one ended with. */
export const readEndedProject = (): string | null => (isDesktopShell() ? sessionStorage.getItem(KEY) : null);

export const clearEndedProject = (): void => sessionStorage.removeItem(KEY);
