import { Spinner } from "../ui/feedback/Spinner";
import styles from "./ViewerLoadingOverlay.module.css";

const LABELS = {
  downloadingProject: "Downloading project…",
  loadingScene: "Loading 3D scene…",
  firstStart: "Preparing the 3D viewer…",
};

/** Each step of loading mounts its own overlay; on the document's clock, their rings turn as one. */
function synchronizeRing(overlay: HTMLElement | null): void {
  for (const animation of overlay?.getAnimations({ subtree: true }) ?? []) animation.startTime = 0;
}

interface ViewerLoadingOverlayProps {
  readonly step: keyof typeof LABELS;
  /** It fades out, and what it covered has to be there by then. */
  readonly isOver?: boolean;
}

export function ViewerLoadingOverlay({ step, isOver = false }: ViewerLoadingOverlayProps) {
  return (
    <div ref={synchronizeRing} className={styles.overlay} data-over={isOver} role="status">
      <Spinner className={styles.ring} />
      <p>{LABELS[step]}</p>
      <p className={styles.detail}>
        {step === "firstStart" && "First time only. This can take a few seconds."}
      </p>
    </div>
  );
}
