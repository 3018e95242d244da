#extension GL_EXT_shader_texture_lod : enable
#extension GL_OES_standard_derivatives : enable
#include <precisionGl1>
#define DECL_OUTPUT_COLOR
#define OUTPUT_COLOR gl_FragColor
#ifdef GL_EXT_shader_texture_lod
#define texture2DLod texture2DLodEXT
#define textureCubeLod textureCubeLodEXT
#else
#define texture2DLod(image, uv, level) texture2D(image, uv)
#define textureCubeLod(image, direction, level) textureCube(image, direction)
#endif
