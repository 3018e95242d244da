const N = 624;
const M = 397;
const MATRIX_A = 0x9908b0df;
const UPPER_MASK = 0x80000000;
const LOWER_MASK = 0x7fffffff;

/**
 * The engine's repeatable random source: MT19937 with its 2002 initialisation. One seed gives one sequence
 * everywhere, so results computed from it are the same each time a scene is rebuilt; make a new generator for
 * each computation that has to repeat.
 */
export class MersenneTwister {
  private readonly mt = new Uint32Array(N);
  private mti = N;
  private hasSpare = false;
  private spare = 0;

  constructor(seed = 0) {
    this.init_genrand(seed);
  }

  init_genrand(seed: number): void {
    const mt = this.mt;
    mt[0] = seed;
    for (let i = 1; i < N; i++) mt[i] = Math.imul(1812433253, mt[i - 1] ^ (mt[i - 1] >>> 30)) + i;
    this.mti = N;
  }

  init_by_array(init_key: ArrayLike<number>, key_length: number): void {
    const mt = this.mt;
    this.init_genrand(19650218);
    let i = 1;
    const advance = () => {
      if (++i < N) return;
      mt[0] = mt[N - 1];
      i = 1;
    };
    for (let k = Math.max(N, key_length), j = 0; k > 0; k--, j = (j + 1) % key_length) {
      mt[i] = (mt[i] ^ Math.imul(mt[i - 1] ^ (mt[i - 1] >>> 30), 1664525)) + init_key[j] + j;
      advance();
    }
    for (let k = N - 1; k > 0; k--) {
      mt[i] = (mt[i] ^ Math.imul(mt[i - 1] ^ (mt[i - 1] >>> 30), 1566083941)) - i;
      advance();
    }
    mt[0] = UPPER_MASK;
  }

  /** The next integer, 0 to 2^32 - 1. */
  genrand_int32(): number {
    if (this.mti === N) this.regenerate();
    let y = this.mt[this.mti++];
    y ^= y >>> 11;
    y ^= (y << 7) & 0x9d2c5680;
    y ^= (y << 15) & 0xefc60000;
    y ^= y >>> 18;
    return y >>> 0;
  }

  /** The next integer, 0 to 2^31 - 1. */
  genrand_int31(): number {
    return this.genrand_int32() >>> 1;
  }

  /** A real in [0, 1]. */
  genrand_real1(): number {
    return this.genrand_int32() * (1 / 4294967295);
  }

  /** A real in [0, 1). */
  random(): number {
    return this.genrand_int32() * (1 / 4294967296);
  }

  /** A real in (0, 1). */
  genrand_real3(): number {
    return (this.genrand_int32() + 0.5) * (1 / 4294967296);
  }

  /** A real in [0, 1) with 53 random bits; takes two integers. */
  genrand_res53(): number {
    const a = this.genrand_int32() >>> 5;
    const b = this.genrand_int32() >>> 6;
    return (a * 67108864 + b) / 9007199254740992;
  }

  /** The mean of `count` values from [-1, 1]: uniform for one, closer to 0 the more there are. */
  randomCoef(count = 1): number {
    let sum = 0;
    for (let i = 0; i < count; i++) sum += this.genrand_real1() * 2 - 1;
    return sum / count;
  }

  /** An integer from 0 to `count` - 1. */
  randomUInt(count: number): number {
    return Math.floor(this.random() * count);
  }

  /** A normally distributed value. Values come in pairs, so every second call draws nothing. */
  randomBoxMullerGaussian(mean: number, deviation: number): number {
    this.hasSpare = !this.hasSpare;
    if (!this.hasSpare) return this.spare * deviation + mean;
    let u1: number;
    let u2: number;
    do {
      u1 = this.genrand_real1();
      u2 = this.genrand_real1();
    } while (u1 <= Number.EPSILON);
    const radius = Math.sqrt(-2 * Math.log(u1));
    this.spare = radius * Math.sin(2 * Math.PI * u2);
    return radius * Math.cos(2 * Math.PI * u2) * deviation + mean;
  }

  private regenerate(): void {
    const mt = this.mt;
    for (let k = 0; k < N; k++) {
      const y = (mt[k] & UPPER_MASK) | (mt[(k + 1) % N] & LOWER_MASK);
      mt[k] = mt[(k + M) % N] ^ (y >>> 1) ^ (y & 1 ? MATRIX_A : 0);
    }
    this.mti = 0;
  }
}
