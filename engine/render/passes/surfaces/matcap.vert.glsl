#include <meshVertex>

uniform mat4 uViewMatrix;
uniform mat3 uNormalMatrix;

varying vec3 vNormal, vViewDir;

void main() {
  MeshVertex vertex = projectVertex();
#if JOINTS
  vec3 worldNormal = (vertex.toWorld * vec4(vertex.normal, 0.0)).xyz;
#else
  vec3 worldNormal = uNormalMatrix * vertex.normal;
#endif
  vNormal = normalize((uViewMatrix * vec4(worldNormal, 0.0)).xyz);
  vViewDir = normalize((uViewMatrix * (vertex.toWorld * vertex.position)).xyz);
}
