/*
 * Turns surfaces and engine objects into the named, painted and placed parts of a scene. `mesh`
 * sends surfaces through `toGeometry` and hands the result to `painted`; the grouping helpers then
 * hang such parts under a parent. `painted`, `nest`, `at` and `aim` change the object they are
 * given and return it, so calls nest into one expression. The fonts are made once, when the module
 * loads, and shared.
 */
import regularFont from "@fontsource/inter/files/inter-latin-400-normal.woff?inline";
import boldFont from "@fontsource/inter/files/inter-latin-600-normal.woff?inline";
import { base64ToBinaryConvert } from "../../engine/core/files/binary";
import { Color, Matrix4, Quaternion, Vector3 } from "../../engine/core/math";
import type { MaterialPBR } from "../../engine/materials/materialPbr";
import { RadialCloner } from "../../engine/modifiers/cloners/radialCloner";
import { Text3D } from "../../engine/objects/text/text3D";
import { type StoredTextSettings, Text3DSettings } from "../../engine/objects/text/text3DSettings";
import { EmptyObject } from "../../engine/scene/groups/emptyObject";
import { ObjectSwitcher } from "../../engine/scene/groups/objectSwitcher";
import { BufferObject } from "../../engine/scene/meshes/bufferObject";
import type { Plugin } from "../../engine/scene/plugin/plugin";
import { QeltFont } from "../../engine/ui/model/qeltFont";
import { euler, type Point, vector } from "./curves";
import type { Surface } from "./surfaces";
import { toGeometry } from "./toGeometry";

/** One material, or the choices of a switcher, of which the first shows. */
export type Materials = MaterialPBR | readonly MaterialPBR[];

/**
 * The scene's z axis points up. `aim` and `createCamera` both use this one instance, so it must
 * not be changed in place.
 */
export const UP = new Vector3(0, 0, 1);
export const REGULAR = new QeltFont(
  new Blob([base64ToBinaryConvert(regularFont)]),
  "Inter Regular",
  "regular",
);
export const BOLD = new QeltFont(new Blob([base64ToBinaryConvert(boldFont)]), "Inter Semibold", "600");

/**
 * Makes a fresh vector on each call, so `lightScene` can scale one shade in place without changing
 * another.
 */
export const rgb = (color: string) => new Vector3().setFromColor(new Color(color));

export function painted<Kind extends Plugin>(object: Kind, name: string, materials: Materials): Kind {
  const initial = object.getMaterialList();
  // `flat` lets a single material take the same path as a list. The last argument is true for the
  // first one alone.
  for (const [i, material] of [materials].flat().entries())
    object.addMaterialToList(null, material, true, i === 0);
  // Comes after the adding, so that an object given at least one material is not left without any
  // in between.
  for (const material of initial) object.removeMaterialFromList(null, material);
  object.setName(name);
  return object;
}

/**
 * The surfaces go into one geometry, so points that coincide are welded and shaded as one even
 * between separate arguments. Parts that should meet in a sharp edge need separate meshes.
 */
export function mesh(name: string, materials: Materials, ...surfaces: Surface[]): BufferObject {
  return painted(new BufferObject(toGeometry(surfaces.flat())), name, materials);
}

/** Stands upright and faces the front. */
export function lettering(
  text: string,
  materials: Materials,
  settings: StoredTextSettings,
  font = BOLD,
): Text3D {
  return painted(
    new Text3D(new Text3DSettings().applySettings(settings, font), text),
    "Lettering",
    materials,
  );
}

export function nest<Kind extends Plugin>(parent: Kind, ...children: Plugin[]): Kind {
  for (const child of children) parent.setChild(child);
  return parent;
}

export const group = (name: string, ...children: Plugin[]) => nest(new EmptyObject(name), ...children);
export const variants = (name: string, ...children: Plugin[]) => nest(new ObjectSwitcher(name), ...children);

/** Repeats an object around the z axis. */
export function around(count: number, object: Plugin): RadialCloner {
  const cloner = new RadialCloner(undefined, `${object.getName()} × ${count}`);
  cloner.settings.count = count;
  return nest(cloner, object);
}

/** Positions an object, turned by angles in degrees. */
export function at<Kind extends Plugin>(object: Kind, position: Point, angles: Point = [0, 0, 0]): Kind {
  object.setPosition(vector(position));
  object.setOrientation(new Quaternion().setFromEuler(euler(angles)));
  return object;
}

/** Points a light at a target. */
export function aim<Kind extends Plugin>(light: Kind, from: Vector3, target: Vector3): Kind {
  light.setPosition(from);
  // The turn is worked out once from the two points, so moving the light later calls for another
  // `aim`.
  light.setOrientation(new Quaternion().setFromRotationMatrix(new Matrix4().lookAt(from, target, UP)));
  return light;
}
