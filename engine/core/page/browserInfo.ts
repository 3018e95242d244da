/** What kind of browser and device the page runs on, detected from its user agent and its input. */
export class BrowserInfo {
  /** Other browsers mention Safari in their user agent too, after their own name. */
  static isSafari(): boolean {
    return /^(?:(?!chrome|android|crios|fxios).)*safari/is.test(navigator.userAgent);
  }

  static isMobile(): boolean {
    return /iPhone|iPod|iPad|BlackBerry|Android|Windows Phone|iemobile/.test(navigator.userAgent);
  }

  static isTouchAvailable(): boolean {
    return "ontouchstart" in globalThis || navigator.maxTouchPoints > 0;
  }

  /** Tablets may identify as Macs; a real Mac has no touch screen. */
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
