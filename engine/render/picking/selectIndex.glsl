uniform vec4 uObjectIndex_priority;
uniform bool uUseObjectIndex;

varying vec4 vSelectIndex;

void writeSelectIndex(vec3 elementIndex) {
  vSelectIndex = vec4(uUseObjectIndex ? uObjectIndex_priority.rgb : elementIndex, uObjectIndex_priority.a);
}
