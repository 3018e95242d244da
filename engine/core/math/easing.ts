/**
 * Builds a table of easing curves from base shapes that are mostly written in their ease-in form.
 * `out` turns a curve about the centre of the unit square, and `inOut` joins a half-size copy to
 * its turned image. The table passes the base shapes through these two.
 */
type Curve = (t: number) => number;

const out =
  (curve: Curve): Curve =>
  (t) =>
    1 - curve(1 - t);
/**
 * With `quad`, 0.75 gives 1 - quad(0.5) / 2 = 0.875.
 */
const inOut =
  (curve: Curve): Curve =>
  (t) =>
    t < 0.5 ? curve(2 * t) / 2 : 1 - curve(2 - 2 * t) / 2;

const quad: Curve = (t) => t * t;
const cubic: Curve = (t) => t * t * t;
const quart: Curve = (t) => t * t * t * t;
const sine: Curve = (t) => 1 - Math.cos((t * Math.PI) / 2);
/**
 * Without the case for 0, the curve would start at 2 ** -10.
 */
const expo: Curve = (t) => (t === 0 ? 0 : 2 ** (10 * (t - 1)));
const back =
  (overshoot: number): Curve =>
  (t) =>
    t * t * ((overshoot + 1) * t - overshoot);
/**
 * The shift by a quarter period makes the sine -1 at t = 1, so the curve ends at 1.
 */
const elastic =
  (period: number): Curve =>
  (t) =>
    t === 0 ? 0 : -(2 ** (10 * (t - 1))) * Math.sin(((t - 1 - period / 4) * 2 * Math.PI) / period);

function bounceOut(t: number): number {
  if (t < 1 / 2.75) return 7.5625 * t * t;
  if (t < 2 / 2.75) return 7.5625 * (t - 1.5 / 2.75) ** 2 + 0.75;
  if (t < 2.5 / 2.75) return 7.5625 * (t - 2.25 / 2.75) ** 2 + 0.9375;
  return 7.5625 * (t - 2.625 / 2.75) ** 2 + 0.984375;
}
/**
 * `out` undoes itself, so it also turns an ease-out curve into its ease-in form.
 */
const bounce = out(bounceOut);

const OVERSHOOT = 1.70158;
const PERIOD = 0.3;

/** The standard easing curves: each maps a fraction of the time to a fraction of the value, 0 to 0 and 1 to 1. */
export const EasingUtils = {
  easeInQuad: quad,
  easeOutQuad: out(quad),
  easeInOutQuad: inOut(quad),
  easeInCubic: cubic,
  easeOutCubic: out(cubic),
  easeInOutCubic: inOut(cubic),
  easeInQuart: quart,
  easeOutQuart: out(quart),
  easeInOutQuart: inOut(quart),
  easeInOutExpo: inOut(expo),
  easeInElastic: elastic(PERIOD),
  easeOutElastic: out(elastic(PERIOD)),
  easeInOutElastic: inOut(elastic(PERIOD * 1.5)),
  easeInSine: sine,
  easeOutSine: out(sine),
  easeInOutSine: inOut(sine),
  easeInBack: back(OVERSHOOT),
  easeOutBack: out(back(OVERSHOOT)),
  easeInOutBack: inOut(back(OVERSHOOT * 1.525)),
  easeInBounce: bounce,
  easeOutBounce: bounceOut,
  easeInOutBounce: inOut(bounce),
};
