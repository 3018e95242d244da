uniform vec2 uDecalLift; // the layer, and what lifts a layer in clip space

// So many layers are lifted that far. Dozens would cover what stands in front of them, such as a handle, so each further
// one gets no more than the depth that a buffer of 24 bits reliably tells apart.
#define WHOLE_LIFTS 4.0
#define LEAST_LIFT (4.0 / 8388608.0)

// Projects a point as near as the decals of a layer. Nothing moves on the screen.
vec4 liftToDecals(vec4 position) {
  float wholeLifts = clamp(uDecalLift.x, -WHOLE_LIFTS, WHOLE_LIFTS);
  float furtherLift = min(uDecalLift.y, LEAST_LIFT * position.w);
  float lift = wholeLifts * uDecalLift.y + (uDecalLift.x - wholeLifts) * furtherLift;
  return position - vec4(0.0, 0.0, lift, 0.0);
}
