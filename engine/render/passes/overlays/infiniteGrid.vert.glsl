ATTRIBUTE(0) vec4 aPosition; // in the world or, in a snapped view, on the screen

uniform mat4 uViewProjMatrix, uViewProjectionMatrixInverse;
uniform bool uIsInSnappedView;

varying vec3 vPosition;

void main() {
  if (uIsInSnappedView) {
    vec4 farPoint = uViewProjectionMatrixInverse * vec4(aPosition.xy, 1.0, 1.0);
    vPosition = farPoint.xyz / farPoint.w;
    gl_Position = vec4(aPosition.xy, uViewProjMatrix[3].z, 1.0); // as deep as the world's origin
  } else {
    vPosition = aPosition.xyz;
    gl_Position = uViewProjMatrix * aPosition;
  }
}
