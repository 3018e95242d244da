/** What kind of browser and device the page runs on, detected from its user agent and its input. */
export class BrowserInfo {
  /** Other browsers name Safari too, but themselves first. */
  static isSafari(): boolean {
    return /^(?:(?!chrome|android|crios|fxios).)*safari/is.test(navigator.userAgent);
  }

  static isMobile(): boolean {
    return /iPhone|iPod|iPad|BlackBerry|Android|Windows Phone|iemobile/.test(navigator.userAgent);
  }

  static isTouchAvailable(): boolean {
    return "ontouchstart" in globalThis || navigator.maxTouchPoints > 0;
  }

  /** Tablets may call themselves Macs, which have no touch screen. */
  static isIOS(): boolean {
    return (
      /iPad|iPhone|iPod/.test(navigator.userAgent) ||
      (BrowserInfo.isMacOS() && BrowserInfo.isTouchAvailable())
    );
  }

  static isMacOS(): boolean {
    return /mac/i.test(navigator.userAgent);
  }
}
