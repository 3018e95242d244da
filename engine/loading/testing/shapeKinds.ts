/*
 * Fills a test project with kinds of objects that are not ordinary meshes, each with small, fixed
 * content. The objects are configured first, then named, given the material if they can have one,
 * and added in one loop. The CAD object has a maker of its own, which other tests can call as
 * well.
 */
import { Matrix4 } from "../../core/math";
import { makeCube } from "../../geometry/testing/testGeometries";
import type { MaterialPBR } from "../../materials/materialPbr";
import { NurbsObject } from "../../objects/cad/nurbsObject";
import { ClippingPlane } from "../../objects/clipping/clippingPlane";
import { GaussianSplatObject } from "../../objects/splats/gaussianSplatObject";
import { allocateSplats } from "../../objects/splats/splatData";
import { SVGObject } from "../../objects/svg/svgObject";
import { SVGShapes } from "../../objects/svg/svgShapes";
import { createTestFont } from "../../objects/text/testing/testFont";
import { Text3D } from "../../objects/text/text3D";
import type { PluginSelection } from "../../scene/selection/pluginSelection";
import type { TestProject } from "./testProject";

/** A CAD object as it is after an import, with shape data that no kernel reads. */
export function makeCadObject(): NurbsObject {
  const object = new NurbsObject();
  const mesh = makeCube();
  object.settings.linearDeflection = 0.5;
  mesh.applyMatrix(new Matrix4().makeScale(3, 3, 3));
  // The file's content is just the encoded word, while the visible geometry comes from the cube,
  // scaled by 3.
  object.setFile(new TextEncoder().encode("shape"), 50, 2, false);
  object.setGeometryFromSerializer(mesh);
  return object;
}

/** Adds a text, a drawing, a clipping plane, a splat cloud and a CAD object, each with content. */
export function addShapeKinds(project: TestProject, material: MaterialPBR, target: PluginSelection): void {
  // The backslash keeps the placeholder as literal text instead of letting the template string
  // fill it in.
  const text = new Text3D(undefined, `\${width}`);
  text.settings.applySettings(
    { amount: 3, textHeight: 2, bevelSettings: { size: 1, segments: 2, thickness: 1 } },
    createTestFont(),
  );
  const logo = new SVGObject();
  Object.assign(logo.settings, {
    data: new SVGShapes(new Blob(["<svg/>"]), "Logo"),
    depth: 4,
    layerOffsetType: "structure",
  });
  const cut = new ClippingPlane();
  cut.settings.targetSelection = target;
  const cloud = new GaussianSplatObject();
  // The later fields replace those of the allocated data. Two splats with one band need 2 * 3
  // coefficients * 3 colour channels = 18 values, and 0.5 survives 32-bit storage exactly.
  cloud.setSplatData({ ...allocateSplats(2), shBands: 1, shCoefficients: new Float32Array(18).fill(0.5) });
  // The keys become the objects' names, and their order here is the order of adding.
  for (const [name, object] of Object.entries({
    Lettering: text,
    Logo: logo,
    Cut: cut,
    Cloud: cloud,
    Bracket: makeCadObject(),
  })) {
    // Not every kind takes a material, so the question comes first.
    if (object.canHaveMaterial()) object.setActiveMaterial(null, material);
    project.add(object, name);
  }
}
