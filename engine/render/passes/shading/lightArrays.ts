/*
 * Flattens the lights of a scene into number arrays laid out as the shader's uniform arrays, and
 * uploads them to a program. pack has to run first; upload can then be repeated for each program
 * that draws the same scene. Each kind of light has one running index over the shadow casters and
 * then the rest, so data that only casters have, such as shadow matrices, is stored by the same
 * index without gaps.
 */
import { Matrix4, type Vector3 } from "../../../core/math";
import type { Uniforms } from "../../gl/shaderProgram";
import type { GlRenderScene } from "../../scene/glRenderScene";
import { calcProjFactors } from "../shadows/cubeFaces";

/** The arrays of the `pbrLights` chunk. */
export const LIGHT_UNIFORMS = [
  "uRectangleLightPosition_ao",
  "uRectangleLightHalfWidth_projFactor1",
  "uRectangleLightHalfHeight_projFactor2",
  "uRectangleLightColor_dynamic",
  "uSphereLightPosition_radius",
  "uSphereLightColor_dynamic",
  "uSphereLightProjFactors",
  "uSphereLightAO",
  "uSpotLightPosition_radius",
  "uSpotLightDirection_innerCos",
  "uSpotLightColor_outerCos",
  "uSpotLightDynamic_ao",
  "uSpotLightShadowMatrix",
  "uDirectionalLightDirection_angleSin",
  "uDirectionalLightColor_dynamic",
  "uDirectionalLightShadowMatrix",
  "uDirectionalLightAO",
] as const;
type Name = (typeof LIGHT_UNIFORMS)[number];

/**
 * Written for a directional caster that has no final shadow matrix, so that the matrix of an
 * earlier frame doesn't stay in its slot. It maps every point to zero.
 */
const NO_MATRIX = new Matrix4().multiplyScalar(0);

/** The scene's lights as uniform arrays. Within a kind, those that cast shadows come first. */
export class LightArrays {
  /** They only grow: a program takes as many values as it declares. */
  private readonly arrays = Object.fromEntries(
    LIGHT_UNIFORMS.map((name) => [name, [] as number[]]),
  ) as Record<Name, number[]>;

  /**
   * Writes from index 0 over what the last call left. With three lights before and one now, the
   * slots of the second and third keep their old values, and no count is uploaded along with the
   * arrays.
   */
  pack(scene: GlRenderScene): void {
    this.packRectangles(scene);
    this.packSpheres(scene);
    this.packSpots(scene);
    this.packDirectionals(scene);
  }

  upload(uniforms: Uniforms<Name>): void {
    for (const name of LIGHT_UNIFORMS) uniforms[name].setArray(this.arrays[name]);
  }

  private packRectangles({ shadowsRectangleLights: casters, rectangleLights: others }: GlRenderScene): void {
    const { arrays } = this;
    for (let i = 0; i < casters.length + others.length; i++) {
      const casts = i < casters.length;
      // With 2 casters and 3 others, index 3 is others[1].
      const light = casts ? casters[i] : others[i - casters.length];
      const factors = casts ? calcProjFactors(casters[i].shadowNear, casters[i].shadowFar) : null;
      setVec3Scalar(arrays.uRectangleLightPosition_ao, i, light.position, +light.useAO);
      // The factors sit in the fourth components of two vectors; a light without shadows writes 0
      // there, which clears what a caster may have left.
      setVec3Scalar(arrays.uRectangleLightHalfWidth_projFactor1, i, light.halfWidth, factors?.x ?? 0);
      setVec3Scalar(arrays.uRectangleLightHalfHeight_projFactor2, i, light.halfHeight, factors?.y ?? 0);
      setVec3Scalar(arrays.uRectangleLightColor_dynamic, i, light.color, +light.dynamic);
    }
  }

  private packSpheres({ shadowsSphereLights: casters, sphereLights: others }: GlRenderScene): void {
    const { arrays } = this;
    for (let i = 0; i < casters.length + others.length; i++) {
      const casts = i < casters.length;
      const light = casts ? casters[i] : others[i - casters.length];
      setVec3Scalar(arrays.uSphereLightPosition_radius, i, light.position, light.radius);
      setVec3Scalar(arrays.uSphereLightColor_dynamic, i, light.color, +light.dynamic);
      arrays.uSphereLightAO[i] = +light.useAO;
      // Two numbers for each caster and none for the rest, so the third caster starts at 4.
      if (casts)
        calcProjFactors(casters[i].shadowNear, casters[i].shadowFar).toArray(
          arrays.uSphereLightProjFactors,
          2 * i,
        );
    }
  }

  private packSpots({ shadowsSpotLights: casters, spotLights: others }: GlRenderScene): void {
    const { arrays } = this;
    for (let i = 0; i < casters.length + others.length; i++) {
      const casts = i < casters.length;
      const light = casts ? casters[i] : others[i - casters.length];
      setVec3Scalar(arrays.uSpotLightPosition_radius, i, light.position, light.radius);
      setVec3Scalar(arrays.uSpotLightDirection_innerCos, i, light.direction, light.innerCos);
      setVec3Scalar(arrays.uSpotLightColor_outerCos, i, light.color, light.outerCos);
      // The unary plus turns the flags into 1 or 0; light 3 has them at 6 and 7.
      arrays.uSpotLightDynamic_ao[2 * i] = +light.dynamic;
      arrays.uSpotLightDynamic_ao[2 * i + 1] = +light.useAO;
      if (casts) casters[i].shadowViewProjMatrix.toArray(arrays.uSpotLightShadowMatrix, 16 * i);
    }
  }

  private packDirectionals({
    shadowsDirectionalLights: casters,
    directionalLights: others,
  }: GlRenderScene): void {
    const { arrays } = this;
    for (let i = 0; i < casters.length + others.length; i++) {
      const casts = i < casters.length;
      const light = casts ? casters[i] : others[i - casters.length];
      // The angle is in radians and goes in as its sine.
      setVec3Scalar(arrays.uDirectionalLightDirection_angleSin, i, light.direction, Math.sin(light.angle));
      setVec3Scalar(arrays.uDirectionalLightColor_dynamic, i, light.color, +light.dynamic);
      arrays.uDirectionalLightAO[i] = +light.useAO;
      if (casts)
        (casters[i].finalShadowViewProjMatrix ?? NO_MATRIX).toArray(
          arrays.uDirectionalLightShadowMatrix,
          16 * i,
        );
    }
  }
}

/**
 * Fills one vec4: index 2 writes 8 to 11. Called with rising indices from 0, it leaves no holes in
 * the array.
 */
function setVec3Scalar(array: number[], index: number, vector: Readonly<Vector3>, scalar: number): void {
  vector.toArray(array, 4 * index);
  array[4 * index + 3] = scalar;
}
