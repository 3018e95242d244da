/*
 * Turns an old SVG image node into a square plane that shows the drawing as a texture. Reading
 * happens in two stages: the common data, the matrix and an empty material are applied at once,
 * and the image, the plane's size and the material's values follow when the file has loaded. The
 * second stage runs unattended, so callers get a plane that is still going to change. Nothing is
 * written in this form again.
 */
import { readSvgFileAsSVGElement } from "../../core/files/svgFile";
import { getGeometrySizeAndOrigin, getViewPortSizeInUserUnits } from "../../core/files/svgSize";
import { Vector3 } from "../../core/math";
import { MaterialPBR } from "../../materials/materialPbr";
import { PrimitiveSquarePlane } from "../../objects/primitives/primitiveSquarePlane";
import { SquarePlaneSettings } from "../../objects/primitives/squarePlaneSettings";
import { WrapMode } from "../../textures/settings/textureConfig";
import type { SVGTexture } from "../../textures/svg/svgTexture";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import type { Binaries, Dependencies } from "../nodeRecord";
import { deserializeLibraryObject, type LibraryObjectNode } from "../records/libraryObjectNode";
import { deserializeMeshCommon, type MeshCommonRecord } from "../records/meshCommonRecord";
import { deserializeMatrix4 } from "../records/valueEncodings";
import { LibraryObjectSerializer } from "../serializer";

interface SVGImageRecord {
  readonly meshCommon?: MeshCommonRecord;
  readonly additionalMatrix?: readonly number[];
  readonly textureSettings?: {
    readonly textureResolution?: number;
    readonly segments?: { readonly width: number; readonly height: number };
  };
}

/** Reads an SVG object in the retired form "Image" into a square plane, which gets its size once the image has loaded. */
export class SVGImagePlaneSerializer extends LibraryObjectSerializer<PrimitiveSquarePlane> {
  serialize(): never {
    throw new Error("SVG images are saved as square planes");
  }

  deserialize(
    node: LibraryObjectNode,
    plane: PrimitiveSquarePlane,
    binaries: Binaries = [],
    _nodeDependencies?: Dependencies,
    helper = new DataDeserializerHelper(),
  ): void {
    const record = node.settings as SVGImageRecord;
    deserializeLibraryObject(plane, node);
    deserializeMeshCommon(plane, record.meshCommon);
    // The matrix is read into the plane's existing one, which keeps its current value when the
    // record has none.
    if (record.additionalMatrix) deserializeMatrix4(plane.additionalMatrix, record.additionalMatrix);
    const image = helper.deserializeSVGTexture(node.name, node.binaryDependencies, binaries);
    const material = new MaterialPBR();
    // The material is attached before the image is known, so the plane has one even if loading
    // fails. The later stage fills this same object.
    plane.setActiveMaterial(null, material);
    if (!image) return;
    // The loading isn't awaited because this method is synchronous. The catch turns a failure into
    // a console warning, where it would otherwise be an unhandled rejection, and the plane stays
    // without its image.
    showImage(plane, material, image, record).catch((error) =>
      console.warn(`The image of "${node.name}" failed to load:`, error),
    );
  }

  makeInstance(
    id: string,
    settings?: SquarePlaneSettings | null,
    instanceId?: string | null,
  ): PrimitiveSquarePlane {
    return new PrimitiveSquarePlane(settings ?? undefined, undefined, id, instanceId);
  }

  override makeSettingsInstance(id?: string): SquarePlaneSettings {
    return new SquarePlaneSettings(id);
  }
}

/**
 * Nothing on the plane or the material changes until the file has been loaded and parsed, so a
 * failure up to there leaves both as they were.
 */
async function showImage(
  plane: PrimitiveSquarePlane,
  material: MaterialPBR,
  image: SVGTexture,
  { textureSettings }: SVGImageRecord,
) {
  await image.load();
  const svg = await readSvgFileAsSVGElement(image.getBlob());
  if (!svg) throw new Error("The file holds no drawing");
  // A resolution that is missing or 0 leaves the texture's own value.
  if (textureSettings?.textureResolution) image.resolution = textureSettings.textureResolution;

  // The size follows from the viewport, the viewBox and the way the drawing keeps its aspect
  // ratio. A viewBox of 200 by 100 without an explicit size gives a plane of width 200 and depth
  // 100.
  const { size } = getGeometrySizeAndOrigin(
    getViewPortSizeInUserUnits(svg),
    svg.viewBox.baseVal,
    svg.preserveAspectRatio.baseVal,
  );
  const settings = plane.getSettings();
  settings.width = size.width;
  settings.depth = size.height;
  settings.widthSegments = textureSettings?.segments?.width ?? 1;
  settings.depthSegments = textureSettings?.segments?.height ?? 1;
  settings.roundnessRadius = 0;
  // The settings are handed back only when they are complete, and before the textures are set, so
  // an image never shows on a plane of the former size.
  plane.setSettings(settings);

  material.roughnessValueExp.cachedValue = 1;
  material.emissionMultiplier = 0;
  material.reflectivityValue = 0;
  material.doubleSided = true;
  material.opacityFromRGB = false;
  const { colorConfig, opacityConfig, emissionConfig } = material;
  // One texture serves all three slots. The opacity slot stays empty if the image's alpha is white
  // throughout, a test that needs the loaded image.
  for (const config of [colorConfig, opacityConfig, emissionConfig]) {
    config.texture = config === opacityConfig && image.hasWhiteAlpha() ? null : image;
    config.wrapping = WrapMode.CLAMP;
  }
  colorConfig.colorValue = new Vector3(1, 1, 1);
}
