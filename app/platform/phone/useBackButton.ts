import { useEffect, useEffectEvent } from "react";
import { isPhoneShell } from "../shellKind";
import { type PluginListener, removeListeners } from "./phoneShell";

/** What the button does, for each part of the page that wants it; the topmost last. */
const handlers: (() => void)[] = [];
let registration: PluginListener;

/** Handles Android's back button until something else that does so opens on top. */
export function useBackButton(onBack: () => void): void {
  const press = useEffectEvent(onBack);
  useEffect(() => {
    if (!window.Capacitor || !isPhoneShell()) return;
    const handler = () => press();
    handlers.push(handler);
    if (handlers.length === 1) {
      registration = window.Capacitor.Plugins.App.addListener("backButton", () => handlers.at(-1)?.());
    }
    return () => {
      handlers.splice(handlers.indexOf(handler), 1);
      if (handlers.length === 0) removeListeners([registration]);
    };
  }, []);
}
