/*
 * Pins down how TextureAnimator advances, pauses, restarts and stops animated textures, without
 * drawing anything. Each test takes a fresh animator and one TestAnimation from createAnimator,
 * drives them in steps of milliseconds and compares the recorded times or the animator's own
 * state. Taking the recorded times or the count of fired signals also empties them, so an
 * expectation covers only what happened since the last taking.
 */
import { expect, it } from "vitest";
import { TextureType } from "../qeltTexture";
import { AnimatedTexture } from "./animatedTexture";
import { TextureAnimator } from "./textureAnimator";

/** An animation of a second that remembers the times it was asked to show. */
class TestAnimation extends AnimatedTexture {
  readonly type = TextureType.GIF;
  private readonly times: number[] = [];

  constructor() {
    super(new Blob());
  }

  changeFrame = (time: number) => this.times.push(time);
  takeTimes = () => this.times.splice(0);
  getDuration = () => 1000;
  getOriginalSize = () => ({ width: 1, height: 1 });
}

function createAnimator() {
  const animator = new TextureAnimator();
  const texture = new TestAnimation();
  let fired = 0;
  animator.sigAnimateFired.connect(() => fired++);
  const takeFired = () => {
    const count = fired;
    fired = 0;
    return count;
  };
  // The numbers are steps, not clock times, and the texture is announced as used before each of
  // them.
  const render = (...times: number[]) => {
    for (const time of times) {
      animator.updateUsedTextures([texture]);
      animator.applyAnimations(time);
    }
  };
  return { animator, texture, takeFired, render };
}

it("stands still until it may play", () => {
  const { animator, texture, takeFired, render } = createAnimator();
  animator.playTextureAnimation(texture);
  render(16, 16);
  expect([texture.takeTimes(), animator.isTexturePlaying(texture), takeFired()]).toEqual([[], true, 1]);
  animator.canPlay();
  render(16, 20, 16);
  // A render shows the time reached before it and then adds its own step, so steps of 16, 20 and
  // 16 show 0, 16 and 36.
  expect([texture.takeTimes(), takeFired()]).toEqual([[0, 16, 36], 4]);
});

it("starts textures over that come back into view", () => {
  const { animator, texture, render } = createAnimator();
  animator.canPlay();
  render(16, 16);
  animator.updateUsedTextures([]);
  animator.applyAnimations(16);
  render(16);
  // Had the texture stayed in view, the last time would not be 0 but go on from 16.
  expect(texture.takeTimes()).toEqual([0, 16, 0]);
});

it("plays a texture once, and again when asked to", () => {
  const { animator, texture } = createAnimator();
  animator.canPlay();
  const render = () => {
    animator.updateUsedTextures([texture], [texture]);
    animator.applyAnimations(16);
  };
  render();
  expect(animator.hasPlayingAnimation()).toBe(false);
  animator.playTextureAnimation(texture, undefined, true);
  // These 62 steps of 16 ms end at 992, just short of the 1000 ms; the 63rd reaches 1008, and the
  // 64th adds nothing because the texture is paused by then.
  for (let i = 0; i < 62; i++) render();
  expect(animator.isTexturePlaying(texture)).toBe(true);
  render();
  render();
  expect([animator.isTexturePaused(texture), animator.getTexturePlayingData(texture)?.time]).toEqual([
    true,
    1008,
  ]);
  texture.takeTimes();
  animator.playTextureAnimation(texture);
  render();
  render();
  expect(texture.takeTimes()).toEqual([0, 16]);
});

it("pauses a loop within its lap, so that it doesn't count as finished", () => {
  const { animator, texture, render } = createAnimator();
  animator.canPlay();
  render(700, 700);
  animator.pauseTextureAnimations([texture]);
  // Two steps of 700 make 1400, from which the full lap of 1000 is taken off.
  expect(animator.getTexturePlayingData(texture)?.time).toBe(400);
});

it("pauses, resumes and rewinds", async () => {
  const { animator, texture, takeFired, render } = createAnimator();
  animator.canPlay();
  render(100, 100);
  takeFired();
  animator.pauseTextureAnimations([texture]);
  animator.pauseTextureAnimations([texture]);
  expect([takeFired(), animator.getTexturePlayingData(texture)?.time]).toEqual([1, 200]);
  render(100);
  animator.pauseTextureAnimations([texture]);
  animator.playTextureAnimation(texture, 700);
  // Changes nothing, because the texture already plays from 700.
  animator.playTextureAnimation(texture, 800);
  render(100);
  expect(texture.takeTimes()).toEqual([0, 100, 200, 700]);
  animator.stopTextureAnimations();
  expect([animator.getPlayingTextures().size, animator.getPausedTextures().size]).toEqual([0, 0]);
  // Stopping empties both sets at once, while the rewind to 0 is given the texture's load and one
  // more microtask to arrive.
  await texture.load();
  await Promise.resolve();
  expect(texture.takeTimes()).toEqual([0]);
});
