#define MAX_DEPTH_DIFFERENCE 0.0001

uniform sampler2D sOldDepth;
uniform mat4 uInvViewOldViewOldProjMatrix;

// Finds a view-space position in the previous frame. False when it was hidden or outside the view.
bool reproject(vec3 viewPosition, out vec2 oldUv) {
  vec4 clip = uInvViewOldViewOldProjMatrix * vec4(viewPosition, 1.0);
  vec3 ndc = clip.xyz / clip.w;
  oldUv = ndc.xy * 0.5 + 0.5;
  float difference = textureLod(sOldDepth, oldUv, 0.0).r - (ndc.z * 0.5 + 0.5);
  return abs(difference) < MAX_DEPTH_DIFFERENCE && abs(ndc.x) < 1.0 && abs(ndc.y) < 1.0;
}
