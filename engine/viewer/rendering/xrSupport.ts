/// <reference types="webxr" />
import { Signal } from "../../core/signal";

/** Which immersive sessions the device offers. It is known without loading the code that runs them. */
export class XRSupport {
  readonly sigInitializedAR = new Signal();
  readonly sigInitializedVR = new Signal();
  supportedAR = false;
  supportedVR = false;

  /** Starts both checks. Without an XR system, nothing is ever supported. */
  init(system: XRSystem | undefined): void {
    const check = (mode: XRSessionMode, flag: "supportedAR" | "supportedVR", signal: Signal) =>
      system?.isSessionSupported(mode).then(
        (isSupported) => {
          this[flag] = isSupported;
          if (isSupported) signal.emit();
        },
        (error: Error) => console.log(`AR session rejected: ${error.name}`),
      );
    check("immersive-ar", "supportedAR", this.sigInitializedAR);
    check("immersive-vr", "supportedVR", this.sigInitializedVR);
  }

  isDeviceSupported(): boolean {
    return this.supportedAR || this.supportedVR;
  }
}
