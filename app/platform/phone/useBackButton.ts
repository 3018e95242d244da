import { useEffect, useEffectEvent } from "react";
import { isPhoneShell } from "../shellKind";
import { removeListeners } from "./phoneShell";

/** Takes over Android's back button, which otherwise goes back to the last page. For whatever covers the page. */
export function useBackButton(onBack: () => void): void {
  const press = useEffectEvent(onBack);
  useEffect(() => {
    if (!window.Capacitor || !isPhoneShell()) return;
    const registration = window.Capacitor.Plugins.App.addListener("backButton", () => press());
    return () => removeListeners([registration]);
  }, []);
}
