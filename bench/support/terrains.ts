/*
 * Fills a test project with generated terrain meshes.
 */
import { QeltBufferGeometry } from "../../engine/geometry/triangleArrays/bufferGeometry";
import { TestProject } from "../../engine/loading/testing/testProject";
import { BufferObject } from "../../engine/scene/meshes/bufferObject";

/** Ten rolling terrains of 100,000 triangles, with normals and texture coordinates. */
export function buildTerrains(): TestProject {
  const project = new TestProject();
  // 251 by 201 points enclose 250 by 200 cells, and two triangles per cell make 100,000.
  const [columns, rows] = [251, 201];
  for (let k = 0; k < 10; k++) {
    const [points, uvs, triangles]: number[][] = [[], [], []];
    for (let i = 0; i < columns * rows; i++) {
      const [x, y] = [i % columns, Math.floor(i / columns)];
      // `k` shifts the wave along x, so the terrains differ in shape.
      points.push(x * 1.01, y * 1.01, 9 * Math.sin(x / 17 + k) * Math.cos(y / 13));
      uvs.push(x / columns, y / rows);
      // Each point beyond the first row and column closes the cell behind it: point 252 adds the
      // triangles 0, 1, 252 and 0, 252, 251.
      if (x > 0 && y > 0) triangles.push(i - columns - 1, i - columns, i, i - columns - 1, i, i - 1);
    }
    const geometry = new QeltBufferGeometry();
    geometry.setFromIndexedBuffers(points, triangles, null, new Map([["texCoords", uvs]]));
    project.add(new BufferObject(geometry), `Terrain ${k}`);
  }
  return project;
}
