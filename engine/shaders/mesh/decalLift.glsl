uniform vec2 uDecalLift; // what it takes off the depth, before and after the division by w

// Projects a point as near as the decals of a layer. Nothing moves on the screen.
vec4 liftToDecals(vec4 position) {
  return position - vec4(0.0, 0.0, uDecalLift.x + uDecalLift.y * position.w, 0.0);
}
