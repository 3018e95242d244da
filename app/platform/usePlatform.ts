/*
 * Hands the platform adapter to components through React context, and throws where no provider has
 * supplied one yet.
 */
import { createContext, useContext } from "react";
import type { PlatformBridge } from "./platformBridge";

/** Holds the adapter once it is ready. */
export const PlatformContext = createContext<PlatformBridge | null>(null);

export function usePlatform(): PlatformBridge {
  const platform = useContext(PlatformContext);
  if (platform === null) throw new Error("usePlatform must be used within PlatformProvider");
  return platform;
}
