/*
 * Reads and sets the position, rotation and scale of a named object. Each call looks the object up
 * anew and converts between the plain values of a request and the vector and rotation types of the
 * scene, so the host never holds a live vector.
 */
import { Quaternion, type Vector3Like } from "../../core/math";
import type { Plugin } from "../../scene/plugin/plugin";
import type { ApiContext, ObjectRequest } from "../apiContext";
import { type RotationJson, toEuler, toPoint, toRotationJson, toVector } from "../json/values";
import { requireObject } from "../lookups";

const get = ({ app }: ApiContext, { objectNameOrId }: ObjectRequest) =>
  requireObject(app.library, objectNameOrId);

/**
 * The Euler angles go along with the quaternion because they can't be recovered from it: turns of
 * 0 and 360 degrees are the same orientation. `getRotation` reads the angles, not the quaternion.
 */
export function rotate(object: Plugin, rotation: RotationJson): void {
  const euler = toEuler(rotation);
  object.setOrientation(new Quaternion().setFromEuler(euler), euler);
}

/** All in the space of the object's parent. */
export const transformOperations = {
  getPosition: (context: ApiContext, request: ObjectRequest) => toPoint(get(context, request).getPosition()),
  getRotation: (context: ApiContext, request: ObjectRequest) =>
    toRotationJson(get(context, request).getEuler()),
  getScale: (context: ApiContext, request: ObjectRequest) => toPoint(get(context, request).getScale()),

  setPosition(context: ApiContext, request: ObjectRequest<{ position: Vector3Like }>): void {
    get(context, request).setPosition(toVector(request.position));
  },

  setRotation(context: ApiContext, request: ObjectRequest<{ rotation: RotationJson }>): void {
    rotate(get(context, request), request.rotation);
  },

  setScale(context: ApiContext, request: ObjectRequest<{ scale: Vector3Like }>): void {
    get(context, request).setScale(toVector(request.scale));
  },
};
