/*
 * Derives from the store's mode what the header offers: the project controls are enabled in
 * "preview" and disabled in "upload". The exit button only emits an event with the project's id
 * and closes nothing itself.
 */
import { ArrowLeft } from "lucide-react";
import { useEffect } from "react";
import { useAppStore } from "../appStore";
import { previewSignal } from "../previewSignal";
import { useProjectStore } from "../projectStore";
import { Button } from "../theme/controls";
import { useBreakpoints } from "../theme/useMediaQuery";
import { PreviewHeader } from "./PreviewHeader";

/**
 * Reads the id at the moment of the click, so the header needn't render again when the project
 * changes.
 */
const exit = () => previewSignal.emit({ action: "exit", data: useProjectStore.getState().projectId });

/** The bar above the view. In an unknown mode it has only the exit control. */
export function HeaderProvider() {
  const mode = useAppStore((state) => state.mode);
  const { isMobile } = useBreakpoints();
  const isKnown = mode === "preview" || mode === "upload";
  // In an effect, so that the warning comes once for a mode and not with each render.
  useEffect(() => {
    if (!isKnown) console.warn(`Unknown mode: ${mode}`);
  }, [isKnown, mode]);

  return (
    <header className="preview-header">
      <Button
        variant={isMobile ? "icon" : "outlined"}
        color={isMobile ? "inherit" : "secondary"}
        size="small"
        aria-label="Exit preview"
        onClick={exit}
      >
        <ArrowLeft size={isMobile ? 20 : 16} />
        {!isMobile && "Exit preview"}
      </Button>
      {isKnown && <PreviewHeader disabled={mode !== "preview"} isMobile={isMobile} />}
    </header>
  );
}
