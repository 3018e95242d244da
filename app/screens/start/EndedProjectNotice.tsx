import { useEffect, useState } from "react";
import { useNavigationType } from "react-router";
import { FloatingNotice } from "../../ui/feedback/FloatingNotice";
import { clearEndedProject, readEndedProject } from "./endedProject";

/** Says why the user is back on the screen before a project, until they dismiss it or go on. */
export function EndedProjectNotice() {
  const [name, setName] = useState(readEndedProject);
  useEffect(clearEndedProject, []); // a later page has nothing to do with it
  const hasGoneOn = useNavigationType() === "PUSH";
  useEffect(() => {
    if (hasGoneOn) setName(null);
  }, [hasGoneOn]);

  if (name === null) return null;
  return (
    <FloatingNotice
      text={`“${name}” stopped responding and was closed. It may be too heavy or contain invalid data.`}
      onDismiss={() => setName(null)}
    />
  );
}
