/*
 * Checks what materials have in common, then what sets the matcap, line and flat colour kinds
 * apart. Most tests attach a recorder to the change signal, edit the material and compare the
 * recorded types with the expected ones, so silent edits count as much as emitting ones. Cloning
 * is checked along the way, since it creates a new material and fills it through `copy`.
 */
import { describe, expect, test } from "vitest";
import { Vector3 } from "../core/math";
import { recordChanges } from "../core/testing/recordChanges";
import { TestTexture } from "../textures/testing/testTexture";
import { MaterialChangeType } from "./materialEnums";
import { MaterialFlatColor } from "./materialFlatColor";
import { MaterialGrid } from "./materialGrid";
import type { MaterialInterface } from "./materialInterface";
import { MaterialLine } from "./materialLine";
import { MaterialMatcap } from "./materialMatcap";

const { NAME, SETTINGS, TEXTURE } = MaterialChangeType;

/**
 * Taking the recorded types also empties the record, so each expectation covers just the changes
 * since the previous one.
 */
const record = (material: MaterialInterface) => recordChanges(material.sigChange, ({ type }) => type);

describe("what all materials share", () => {
  test("ids, name, opacity and sides land in place", () => {
    const material = new MaterialGrid("id", "Grid", 0.25, false, "instance");
    expect([material.databaseId, material.instanceId, material.getName()]).toEqual([
      "id",
      "instance",
      "Grid",
    ]);
    // The constructor takes a fraction but the expression holds a percentage: 0.25 is stored as
    // the input "25" and read back as 0.25.
    expect([material.opacity, material.opacityExp.input, material.doubleSided]).toEqual([0.25, "25", false]);
    // A missing opacity falls back to 100 percent, while 0 is kept as a real value.
    expect([new MaterialGrid().opacity, new MaterialFlatColor(undefined, 0).opacity]).toEqual([1, 0]);
  });

  test("changes are counted before listeners are called", () => {
    const material = new MaterialLine();
    const takeRevisions = recordChanges(material.sigChange, ({ self }) => self.getRevision());
    const takeTypes = record(material);
    material.setName("Line");
    // The same name again emits nothing, and neither does the next line, because materials are
    // double-sided by default. Setting `libraryItem` emits even when the value stays the same.
    material.setName("Line");
    material.doubleSided = true;
    material.doubleSided = false;
    material.libraryItem = false;
    material.opacityExp.input = "50";
    material.opacityExp.cachedValue = 0.1;
    expect(takeTypes()).toEqual([NAME, SETTINGS, SETTINGS, SETTINGS, SETTINGS]);
    expect(takeRevisions()).toEqual([1, 2, 3, 4, 5]);

    // Disposing also disconnects the revision counter, so the name still changes but the revision
    // stays at 5.
    material.dispose();
    material.setName("Silence");
    expect([material.getName(), material.getRevision(), takeTypes()]).toEqual(["Silence", 5, []]);
  });

  test("a copy takes over everything but the ids, with one change", () => {
    const source = new MaterialGrid("id", "Grid", 0.25, false);
    const extension = { clone: () => ({ ...extension }) };
    source.extensions = [extension];
    const clone = source.clone();
    expect([clone.getName(), clone.opacity, clone.doubleSided]).toEqual(["Grid", 0.25, false]);
    expect(clone.databaseId).not.toBe("id");
    expect(clone.extensions).toHaveLength(1);
    expect(clone.extensions[0]).not.toBe(extension);

    const takeTypes = record(clone);
    // The clone already equals its source, so the opacity expression adds no change and only the
    // final one of `copy` remains.
    clone.copy(source);
    expect(takeTypes()).toEqual([SETTINGS]);
    clone.copy(new MaterialGrid());
    expect([clone.opacityExp.input, clone.opacity]).toEqual(["100", 1]);
  });
});

test("a matcap material shows one texture, until that is disposed", () => {
  const texture = new TestTexture();
  const material = new MaterialMatcap();
  expect(material.getTextures()).toEqual([]);
  const takeTypes = record(material);
  material.texture = texture;
  material.texture = texture;
  expect([takeTypes(), material.clone().getTextures()]).toEqual([[TEXTURE], [texture]]);

  expect(material.clearDisposedTextures({ texture: new TestTexture(), id: "" })).toBe(false);
  // Without a texture object the database id alone decides. Clearing goes through the texture
  // slot, which emits another TEXTURE change.
  expect(material.clearDisposedTextures({ texture: null, id: texture.databaseId })).toBe(true);
  expect([takeTypes(), material.texture]).toEqual([[TEXTURE], null]);
});

test("line and flat colour materials emit what the renderer caches", () => {
  const line = new MaterialLine(new Vector3(1, 0, 0), 0.5, true);
  const takeLineTypes = record(line);
  // A new vector with equal components is no change, so of these four assignments three emit.
  line.colorValue = new Vector3(1, 0, 0);
  line.colorValue = new Vector3();
  line.offset = 1;
  line.dashed = true;
  expect(takeLineTypes()).toEqual([SETTINGS, SETTINGS, SETTINGS]);
  line.offset = 3;
  const clone = line.clone();
  line.colorValue = new Vector3(1, 1, 1);
  expect([clone.colorValue, clone.offset, clone.dashed, clone.opacity]).toEqual([
    new Vector3(),
    3,
    true,
    0.5,
  ]);

  const flat = new MaterialFlatColor();
  const takeFlatTypes = record(flat);
  flat.fading = true;
  flat.fadingTo = 500;
  flat.colorValue = new Vector3(0, 1, 0);
  // The fading values are plain fields that emit nothing; the single change comes from the colour.
  expect(takeFlatTypes()).toEqual([SETTINGS]);
  expect(flat.clone()).toMatchObject({ fading: true, fadingTo: 500, colorValue: new Vector3(0, 1, 0) });
  expect(() => flat.deriveValueForExpression("name")).toThrow("Method not implemented.");
});
