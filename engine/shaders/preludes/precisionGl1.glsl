precision highp int;
precision highp float;
precision highp sampler2D;
precision highp samplerCube;
