/*
 * Feeds AdaptiveResolution with made-up frame times and checks the scale and the FXAA setting
 * after each batch.
 */
import { expect, it } from "vitest";
import { RendererSettings } from "../../library/settings/rendererSettings";
import { RendererPixelScale } from "../../library/settings/twoRendererSettings";
import { AdaptiveResolution } from "./adaptiveResolution";

it("follows six frames in a row, and gives up FXAA last", () => {
  const settings = new RendererSettings();
  const { renderSettings } = settings.twoRendererSettings;
  renderSettings.pixelScale = RendererPixelScale.DYNAMIC;
  renderSettings.FXAA = true;
  const resolution = new AdaptiveResolution(settings);
  // The window carries over between batches unless the scale has changed, which empties it.
  const after = (count: number, milliseconds: number) => {
    for (let i = 0; i < count; i++) resolution.addFrameTime(milliseconds);
    resolution.checkPerformance();
    return `${resolution.canvasScale}${renderSettings.FXAA ? "" : " plain"}`;
  };
  // Five frames of 60 ms still share the window with one of 40, so only the sixth lowers the
  // scale. At 120 ms it drops to 0.5, and FXAA goes with the next six.
  const scales = [
    after(6, 40),
    after(5, 60),
    after(1, 60),
    after(6, 120),
    after(6, 120),
    after(6, 15),
    after(6, 15),
    after(6, 120),
  ];
  expect(scales).toEqual(["1", "1", "0.75", "0.5", "0.5 plain", "0.75", "1", "0.5"]);
  // Native scale applies at once, however slow the frames are.
  renderSettings.pixelScale = RendererPixelScale.NATIVE;
  expect(after(6, 120)).toBe("1");
});
