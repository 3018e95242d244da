varying vec3 vPosition;
varying vec3 vNormal;
#ifdef TEXTURED
varying vec4 vTangent;
#endif
varying vec4 vUvs; // the first UV set through the global mapping, and the second set

// Two slots share a texture. They have UVs of their own only when their mappings or wrap modes ask for it.
#ifdef SEPARATE_COLOR_OPACITY
varying vec4 vUV_color_opacity;
#else
#define vUV_color_opacity vUvs.xyxy
#endif
#ifdef SEPARATE_NORMAL_REFLECTIVITY
varying vec4 vUV_normal_reflectivity;
#else
#define vUV_normal_reflectivity vUvs.xyxy
#endif
#ifdef SEPARATE_ROUGHNESS_METALNESS
varying vec4 vUV_roughness_metalness;
#else
#define vUV_roughness_metalness vUvs.xyxy
#endif
#ifdef SEPARATE_EMISSION_THICKNESS
varying vec4 vUV_emission_thickness;
#else
#define vUV_emission_thickness vUvs.xyxy
#endif

#ifdef AO_UV_TRANSFORMATION
varying vec2 vUVAO;
#else
#define vUVAO vUvs.zw
#endif
#ifdef LIGHTMAP_UV_TRANSFORMATION
varying vec2 vUVLightmap;
#else
#define vUVLightmap vUvs.zw
#endif
