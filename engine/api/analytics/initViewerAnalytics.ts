/*
 * Sends the viewer's load time once, then reacts to each signal that the AR button was used.
 * Unsupported devices are logged and announced through `sigArUnsupported`; on others a tracker
 * measures the trip out of the page.
 */
import { ARPlatform } from "../../core/enums";
import type { Listeners } from "../../core/listeners";
import { getARPlatform } from "../../core/page/device";
import type { App } from "../../viewer/app";
import { TimeOnPageTracker } from "./timeOnPageTracker";

const AR_TIMER = "time_in_ar";

/** Logs the loading time, and from then on the use of the AR button. */
export function initViewerAnalytics(app: App, connections: Listeners): void {
  const { sigArButtonOpen, sigArUnsupported } = app.identityManager;
  const log = (name: string, data = {}) => app.getLogger()?.logEvent([name, data]);
  log("zintara_time_loading", {
    time: Number(app.finishLoadingTime) - Number(app.startLoadingTime),
    size: null,
  });

  const tracker = new TimeOnPageTracker({ currentPageId: "zintara_4" });
  connections.add(() => tracker.dispose());
  const platform = getARPlatform();

  connections.connect(sigArButtonOpen, () => {
    log("ar_button_click");
    const isForced = app.parameters.unsupported;
    if (platform === ARPlatform.IOS_AR_NOT_SUPPORTED || (isForced && platform === ARPlatform.ANDROID)) {
      log("unsupported_ar_error");
      sigArUnsupported.emit(true);
    } else if (isForced) {
      sigArUnsupported.emit(false);
    } else if (platform !== ARPlatform.NONE) {
      // The tracker stops its ordinary timers right after the leave callbacks, so this one must be
      // persistent to run on during the absence. The limit of 1 ties the pair to the next
      // departure and return; later trips need another press.
      tracker.callWhenUserLeaves(() => tracker.startTimer(AR_TIMER, true), 1);
      tracker.callWhenUserReturns(() => {
        tracker.stopTimer(AR_TIMER);
        log(AR_TIMER, { time: tracker.getMostRecentTime(AR_TIMER) });
      }, 1);
    }
  });
}
