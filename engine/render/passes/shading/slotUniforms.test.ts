/*
 * Guards against material slots whose uniforms no shader declares: the names from SLOT_SHADING are
 * searched for in lines of the joined shader sources that start with "uniform", and the list of
 * misses has to be empty.
 */
import { expect, test } from "vitest";
import { SLOT_SHADING } from "../../resources/materialTextures";
import fragmentShader from "./pbr.frag.glsl?raw";
import vertexShader from "./pbr.vert.glsl?raw";
import surface from "./pbrSurface.glsl?raw";

test("the shaders read every slot of a material", () => {
  const source = vertexShader + surface + fragmentShader;
  const uniforms = Object.values(SLOT_SHADING).flatMap((row) => {
    const [, sampler, uvTransform] = row ?? [];
    return [sampler, uvTransform && `${uvTransform}R0`, uvTransform && `${uvTransform}R1`];
  });
  expect(
    uniforms.filter((name) => name && !new RegExp(`^uniform .*\\b${name}\\b`, "m").test(source)),
  ).toEqual([]);
});
