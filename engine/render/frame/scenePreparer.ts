/*
 * Walks the lists of a scene once per preparation, and attaches to the items what drawing them
 * takes. Sorting comes first, then the pools are reset, then surfaces, wireframes and selections
 * get their buffers and records. PBR items that follow each other can share a record, while
 * matcap, flat-coloured and selection items get one each. On the way, the boxes of surfaces are
 * handed to the bounds, from which shadows are fitted later.
 */
import type { RendererSettings } from "../../library/settings/rendererSettings";
import type { MaterialPBR } from "../../materials/materialPbr";
import { TextureType } from "../../textures/settings/textureChannels";
import { WrapMode } from "../../textures/settings/textureConfig";
import type { GeometryCache, SelectionPart } from "../resources/geometryCache";
import { setMappingFlags, setMaterialTextures } from "../resources/materialTextures";
import type { TextureCache } from "../resources/textureCache";
import type { GlRenderScene } from "../scene/glRenderScene";
import { Pool } from "../scene/pool";
import type {
  BaseRenderTrianglesItem,
  RenderItemSelection,
  RenderTrianglesItemPBR,
} from "../scene/renderItems";
import type { FrustumBounds } from "./frustumBounds";
import { RenderDataFlatColor, RenderDataMatcap, RenderDataPBR } from "./renderData";
import { needsDepthPeeling, type SceneView } from "./renderInfo";
import { sortItems } from "./sortItems";

/**
 * Makes the items of a scene ready to draw: sorts them and gives them their buffers and textures. The data that it
 * attaches is valid until it prepares the next scene.
 */
export class ScenePreparer {
  private readonly poolRenderDataPBR = new Pool(RenderDataPBR);
  private readonly poolRenderDataMatcap = new Pool(RenderDataMatcap);
  private readonly poolRenderDataFlatColor = new Pool(RenderDataFlatColor);

  constructor(
    private readonly geometries: GeometryCache,
    private readonly textures: TextureCache,
  ) {}

  /** The bounds take in the boxes of all surfaces. */
  updateRenderData({ scene, settings, viewport }: SceneView, bounds: FrustumBounds | null): void {
    // Has to come before records are given out, because PBR items share one only with their
    // neighbours in the list.
    sortItems(scene, viewport.viewMatrix, needsDepthPeeling(scene, settings));
    // From here on the records of the last scene can be handed out again, so its items must no
    // longer be drawn with them.
    this.poolRenderDataPBR.reset();
    this.poolRenderDataMatcap.reset();
    this.poolRenderDataFlatColor.reset();

    for (const items of scene.pbrLists) this.updateRenderDataPBR(items, settings, bounds);
    this.updateRenderDataPBR(scene.opaqueTriangleBakedShadowCatchers, settings, bounds);
    for (const planes of scene.clippingPlaneLists) {
      // One call per plane, so that no two planes share a record. Null keeps these items out of
      // the boxes that shadows are fitted to.
      for (const { itemPBR } of planes) this.updateRenderDataPBR([itemPBR], settings, null);
    }
    this.prepareUnlit(scene, bounds);
    this.prepareWireframes(scene);
    this.prepareSelection(scene.selectionsFaces, "faces");
    this.prepareSelection(scene.selectionsEdges, "edges");
    this.prepareSelection(scene.selectionsVertices, "vertices");
  }

  /** Consecutive items share one record for as long as they need the same program and textures. */
  private updateRenderDataPBR(
    items: readonly RenderTrianglesItemPBR[],
    settings: RendererSettings,
    bounds: FrustumBounds | null,
  ) {
    const { geometries } = this;
    let first: RenderTrianglesItemPBR | null = null;
    // What the head of the run asked for, before its `ssr` may be cleared below. With three equal
    // rough items that want reflections, the head ends up with false, yet the second still
    // compares true with true, joins the run and copies the false. A comparison with `first.ssr`
    // would start a new record for each.
    let firstWantedSSR = false;
    for (const item of items) {
      addToBounds(item, bounds);
      const morph = geometries.getMorphTargetTexture(item.geometry);
      if (
        first !== null &&
        first.data.morph === morph &&
        item.ssr === firstWantedSSR &&
        haveSameLook(first, item)
      ) {
        item.data = first.data;
        item.ssr = first.ssr;
      } else {
        const data = this.poolRenderDataPBR.get();
        setMaterialTextures(data, item.material, this.textures);
        setMappingFlags(data, item.material);
        data.morph = morph;
        // The record is pooled, so a shader from an earlier use must not carry over to this run.
        data.colorShader = null;
        item.data = data;
        first = item;
        firstWantedSSR = item.ssr;
        // The roughness is only looked at where reflections were asked for; this can turn them off
        // but never on.
        item.ssr &&= !isTooRoughToReflect(item.material, settings);
      }
      // Needs the record to be in place, since its `textured` flag takes part in choosing the
      // buffer.
      item.geometryBuffer = geometries.getGeometryBuffer(item.geometry, item.data.textured);
      item.geometryUV1Buffer = geometries.getGeometryUV1Buffer(item.uv1Data);
    }
  }

  private prepareUnlit(scene: GlRenderScene, bounds: FrustumBounds | null): void {
    const { geometries, textures } = this;
    for (const items of [scene.opaqueTriangleMatcap, scene.transparentTriangleMatcap]) {
      for (const item of items) {
        addToBounds(item, bounds);
        // The geometry buffer is kept on the record here, not on the item as for PBR, so items
        // can't share one.
        const data = this.poolRenderDataMatcap.get();
        data.geometryBuffer = geometries.getGeometryBuffer(item.geometry);
        data.matcapTexture = textures.getTexture(
          item.material.texture,
          null,
          TextureType.Color,
          WrapMode.CLAMP,
        ).texture;
        data.morph = geometries.getMorphTargetTexture(item.geometry);
        item.data = data;
      }
    }
    for (const items of [scene.opaqueTriangleFlatColor, scene.transparentTriangleFlatColor]) {
      for (const item of items) {
        addToBounds(item, bounds);
        item.data = this.poolRenderDataFlatColor.get();
        item.data.geometryBuffer = geometries.getGeometryBuffer(item.geometry);
      }
    }
  }

  private prepareWireframes(scene: GlRenderScene): void {
    const { geometries } = this;
    for (const items of scene.lineLists) {
      for (const item of items) {
        const { geometry, material, displayEdgeTopologyInfo } = item;
        item.geometryBuffer = geometries.getLinesGeometryBuffer(
          geometry,
          material.dashed,
          displayEdgeTopologyInfo,
        );
      }
    }
    for (const item of scene.opaqueVertices)
      item.geometryBuffer = geometries.getVerticesGeometryBuffer(item.geometry);
    for (const items of scene.bboxLists) for (const item of items) item.bbox = item.geometry.getBBox();
  }

  private prepareSelection(items: readonly RenderItemSelection[], part: SelectionPart): void {
    for (const item of items) {
      const { selection, sourceGeometryRevision } = item;
      // Takes from the same pool as the flat-coloured surfaces. Resetting it between the calls
      // would hand out records that are still in use.
      item.data = this.poolRenderDataFlatColor.get();
      item.data.geometryBuffer = this.geometries.getSelectionGeometryBuffer(
        selection,
        part,
        sourceGeometryRevision,
      );
    }
  }
}

/**
 * A skinned item adds its one local box once per joint: with three joints, the bounds get three
 * entries. The item's world matrix is then left out, and an empty joint list adds nothing.
 */
function addToBounds(item: BaseRenderTrianglesItem, bounds: FrustumBounds | null): void {
  if (bounds === null) return;
  const box = item.geometry.getBBox();
  if (item.jointMatrices === null) bounds.testAndUpdate(box, item.worldMatrix);
  else for (const matrix of item.jointMatrices) bounds.testAndUpdate(box, matrix);
}

/**
 * Materials are compared by identity, but clipping planes and joints only by number, so items with
 * different poses can share a record. Two items without joints match, as undefined equals
 * undefined; one without joints and one with an empty list don't.
 */
function haveSameLook(a: RenderTrianglesItemPBR, b: RenderTrianglesItemPBR): boolean {
  return (
    a.material === b.material &&
    a.bakePreview === b.bakePreview &&
    a.clippingPlanes.length === b.clippingPlanes.length &&
    a.jointMatrices?.length === b.jointMatrices?.length
  );
}

/** Only known where no texture varies the roughness or the metalness. */
function isTooRoughToReflect(material: MaterialPBR, settings: RendererSettings): boolean {
  if (material.roughnessConfig.texture !== null || material.metalnessConfig.texture !== null) return false;
  const { highRoughnessDielectric, highRoughnessMetallic } = settings.twoRendererSettings.ssrSettings;
  const metalness = material.metalnessValue;
  // The limit is blended by metalness. If it were 0.4 for dielectrics and 0.8 for metals, a
  // metalness of 0.25 would give 0.3 + 0.2 = 0.5. A roughness of exactly 0.5 would then still
  // reflect.
  return (
    material.roughnessValue > highRoughnessDielectric * (1 - metalness) + highRoughnessMetallic * metalness
  );
}
