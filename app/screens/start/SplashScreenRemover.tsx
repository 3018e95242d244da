import { useEffect } from "react";
import { hideSplashScreen } from "./hideSplashScreen";

/** Removes the static splash screen two frames after the first view has rendered. */
export function SplashScreenRemover() {
  useEffect(() => {
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => {
        document.getElementById("app-loader")?.remove();
        void hideSplashScreen();
      });
    });
    return () => cancelAnimationFrame(frame);
  }, []);
  return null;
}
