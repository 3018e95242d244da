import { useEffect } from "react";
import { hideSplashScreen } from "./hideSplashScreen";

/** Takes the static cover away once the first view is on the screen, two frames after its render. */
export function Uncovering() {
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
