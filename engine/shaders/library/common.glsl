#ifndef COMMON
#define COMMON

#define ZERO_EPSILON 1e-4
#define PI 3.1415926535897932384626433832795028841971693993751
#define PI2 (2.0 * PI)

#define saturate(x) clamp(x, 0.0, 1.0)
#define saturate_trig(x) clamp(x, -1.0, 1.0)
#define IS_FLOAT_ZERO(x) (abs(x) < ZERO_EPSILON)

#define TO_LINEAR(x) pow(x, 2.2)
#define TO_GAMMA(x) pow(x, 1.0 / 2.2)
#define TO_LINEAR3(x) pow(x, vec3(2.2))
#define TO_GAMMA3(x) pow(x, vec3(1.0 / 2.2))

float sqr(float x) { return x * x; }
vec2 sqr(vec2 x) { return x * x; }
vec3 sqr(vec3 x) { return x * x; }
vec4 sqr(vec4 x) { return x * x; }

#endif
