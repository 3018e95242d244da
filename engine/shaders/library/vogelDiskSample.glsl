#ifndef VOGEL_DISK_SAMPLE
#define VOGEL_DISK_SAMPLE

// One of `count` points that are spread evenly over the unit disk by the golden angle, turned by phi.
vec2 VogelDiskSample(int index, int count, float phi) {
  float theta = 2.4 * float(index) + phi;
  return sqrt(float(index) + 0.5) / sqrt(float(count)) * vec2(cos(theta), sin(theta));
}

#endif
