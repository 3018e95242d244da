#include <headerGl2>
#define varying in
#define DECL_OUTPUT_COLOR layout(location = 0) out vec4 oColor;
#define OUTPUT_COLOR oColor
#define texture2D texture
#define textureCube texture
#define texture2DLod textureLod
#define textureCubeLod textureLod
