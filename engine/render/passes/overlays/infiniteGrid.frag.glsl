#define MAJOR_SCALE 0.1 // every tenth line is a major one

uniform mat4 uViewProjMatrix;
uniform vec3 uWeightsU, uWeightsV; // the axes of the grid
uniform float uViewAspect; // height by width
uniform float uSquareBaseScale, uGridOpacity;
uniform vec2 uFading, uFadingSuperior; // multiplier, exponent
uniform vec3 uLineThickness; // minor, major, superior
uniform vec4 uMinorLineColor, uMajorLineColor, uSuperiorLineColor;
uniform vec3 uMajorPointColor;
uniform vec2 uMajorPointRadius; // of the dot, and of the gap around it

varying vec3 vPosition;
DECL_OUTPUT_COLOR

// Falls to 0 as the cells shrink on screen.
float fade(vec2 cellsPerPixel, vec2 fading) {
  return 1.0 - min(abs(fading.x * pow(length(cellsPerPixel), fading.y)), 1.0);
}

// How much the nearest line of each of the two directions covers the pixel.
vec2 coverage(vec2 cell, vec2 cellsPerPixel, float thickness) {
  vec2 pixels = abs(fract(cell - 0.5) - 0.5) / cellsPerPixel;
  return 1.0 - min(pixels / thickness, 1.0);
}

float gridLine(vec2 cell, float thickness) {
  vec2 cellsPerPixel = fwidth(cell);
  vec2 covered = coverage(cell, cellsPerPixel, thickness);
  return max(covered.x, covered.y) * fade(cellsPerPixel, uFading);
}

float axisLine(vec2 cell, float thickness) {
  vec2 cellsPerPixel = fwidth(cell);
  vec2 covered = coverage(cell, cellsPerPixel, thickness) * vec2(lessThan(abs(cell), vec2(0.5)));
  return max(covered.x, covered.y) * fade(cellsPerPixel, uFadingSuperior);
}

vec2 toScreen(vec3 position) {
  vec4 clip = uViewProjMatrix * vec4(position, 1.0);
  return clip.xy / clip.w * vec2(1.0, uViewAspect);
}

// In half widths of the view.
float distanceToMajorPoint(vec2 majorCell) {
  vec2 shift = (floor(majorCell + 0.5) - majorCell) / (uSquareBaseScale * MAJOR_SCALE);
  vec3 point = vPosition + shift.x * uWeightsU + shift.y * uWeightsV;
  return min(distance(toScreen(point), toScreen(vPosition)), 1.0);
}

// 1 inside the radius, with a soft rim.
float disc(float radius, float centerDistance) {
  return radius > 0.0 ? 1.0 - smoothstep(0.75 * radius, radius, centerDistance) : 0.0;
}

void main() {
  vec2 cell = vec2(dot(vPosition, uWeightsU), dot(vPosition, uWeightsV)) * uSquareBaseScale;
  vec2 majorCell = cell * MAJOR_SCALE;
  vec2 majorCellsPerPixel = fwidth(majorCell);
  float minor = gridLine(cell, uLineThickness.x);
  float major = gridLine(majorCell, uLineThickness.y);
  float superior = axisLine(majorCell, uLineThickness.z);

  vec4 color = uMinorLineColor * vec4(1.0, 1.0, 1.0, minor);
  if (major > 0.0) color = uMajorLineColor * vec4(1.0, 1.0, 1.0, major);
  if (superior > 0.0) color = uSuperiorLineColor * vec4(1.0, 1.0, 1.0, superior);

  vec2 radius = uMajorPointRadius * fade(majorCellsPerPixel, uFading);
  float pointDistance = distanceToMajorPoint(majorCell);
  if (pointDistance < radius.y) {
    color = vec4(uMajorPointColor, fade(majorCellsPerPixel * MAJOR_SCALE, uFading) * disc(radius.x, pointDistance));
  }

  // Blending weights the colour by its alpha once more, which darkens faint lines.
  float alpha = color.a * uGridOpacity;
  OUTPUT_COLOR = vec4(color.rgb * alpha, alpha);
}
