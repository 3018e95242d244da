import { Vector3 } from "../../core/math";
import { getLookQuaternion } from "../../core/math/mathHelpers";
import type { Edge } from "../../geometry/polygonMesh/edge";
import { Vertex } from "../../geometry/polygonMesh/vertex";
import { getLineToLineClosestPoints, getRayPlaneIntersection } from "../../geometry/tools/lines";
import type { BevelMoveNode } from "./bevelMoveNode";

/** The cross-section of a strip, from the parameter 0 to 1. */
export type Profile = (parameter: number) => Vector3;

/** A profile that is no deeper than this, or than this share of its chord, is a straight line. */
const MIN_DEPTH = 0.001;

export const cross = (a: Vector3, b: Vector3) => new Vector3().crossVectors(a, b);
export const subtract = (a: Vector3, b: Vector3) => new Vector3().subVectors(a, b);

/** The unit vector across an axis on the side of a direction. */
export function getPartAcross(axis: Vector3, direction: Vector3): Vector3 {
  return cross(axis, direction).cross(axis).normalize();
}

/** The point between two lines, each given by a point and its direction, where they come nearest. */
export function getMeetPoint(a: Vector3, alongA: Vector3, b: Vector3, alongB: Vector3): Vector3 {
  const [onA, onB] = getLineToLineClosestPoints(a, a.clone().add(alongA), b, b.clone().add(alongB), true);
  return onA.lerp(onB, 0.5);
}

/** New vertices at equal steps of a profile, both ends included. */
export function sampleProfile(profile: Profile, steps: number): Vertex[] {
  return Array.from({ length: steps + 1 }, (_, step) => new Vertex().copy(profile(step / steps)));
}

function isStraight(depth: number, chord: Vector3): boolean {
  return !(Math.abs(depth) > MIN_DEPTH * Math.min(1, chord.length()));
}

function getChord(from: Vector3, to: Vector3): Profile {
  return (parameter) => new Vector3().lerpVectors(from, to, parameter);
}

/** From (0, 1) to (1, 0), along a quarter circle or, when sharp, through (1, 1). */
function getUnitProfile(parameter: number, sharp: boolean): [x: number, y: number] {
  if (sharp) return parameter > 0.5 ? [1, 2 * (1 - parameter)] : [2 * parameter, 1];
  const angle = ((1 - parameter) * Math.PI) / 2;
  return [Math.cos(angle), Math.sin(angle)];
}

export interface ProfileOptions {
  readonly top: BevelMoveNode;
  readonly bottom: BevelMoveNode;
  /** The direction of the strip. */
  readonly normal: Vector3;
  readonly amount: number;
  readonly margin: number;
  readonly sharp?: boolean;
  /** The profile is as perpendicular to the strip as its ends allow, instead of in the plane of the nodes' paths. */
  readonly flat?: boolean;
}

/** The profile from the top node to the bottom node, which start at the same vertex. */
export function getStartFunction(options: ProfileOptions): Profile {
  const { top, bottom, normal, amount, margin, sharp = false, flat = false } = options;
  const [from, to] = [top.getPosition(amount, margin), bottom.getPosition(amount, margin)];
  const yAxis = cross(normal, top.direction.clone().normalize()).normalize();
  const xAxis = cross(normal, yAxis).normalize();
  const xScale = -top.direction.dot(xAxis) * top.clampAmount(amount, margin);
  const yScale = -bottom.direction.dot(yAxis) * bottom.clampAmount(amount, margin);
  const chord = subtract(to, from);
  if (isStraight(yScale, chord)) return getChord(from, to);

  const shear = chord.dot(xAxis) - xScale;
  const plane = flat ? cross(chord, normal).cross(chord) : cross(top.direction, bottom.direction).normalize();
  return (parameter) => {
    const [x, y] = getUnitProfile(parameter, sharp);
    const point = new Vector3()
      .copy(from)
      .addScaledVector(xAxis, xScale * x - shear * (y - 1))
      .addScaledVector(yAxis, yScale * (y - 1));
    return getRayPlaneIntersection(point, normal, from, plane);
  };
}

/** One side of a concave gap between two beveled edges. */
export interface GapSide {
  readonly node: BevelMoveNode;
  readonly edge: Edge;
}

/**
 * The arc around a concave corner, tangent to both edges, and the same arc run backwards one unit further out: corner
 * patches read their direction across a profile from two profiles.
 */
export function getGapProfiles(
  top: GapSide,
  bottom: GapSide,
  amount: number,
  margin: number,
): [arc: Profile, outer: Profile] {
  const [from, to] = [top, bottom].map(({ node }) => node.getPosition(amount, margin));
  const [topIn, bottomIn] = [top, bottom].map(({ node, edge }) =>
    edge.getDirectionFromVertex(node.start).negate(),
  );
  const up = cross(topIn, bottomIn).normalize();
  const side = cross(up, topIn);
  const meetPoint = getMeetPoint(from, topIn, to, bottomIn);
  const chord = subtract(to, from);
  const xScale = meetPoint.distanceTo(from);
  const shear = topIn.dot(bottomIn) * meetPoint.distanceTo(to);
  const yScale = -chord.dot(side);

  const round: Profile = (parameter) => {
    const [x, y] = getUnitProfile(parameter, false);
    return new Vector3()
      .copy(to)
      .addScaledVector(topIn, xScale * (x - 1) + shear * y)
      .addScaledVector(side, yScale * y)
      .addScaledVector(up, -chord.dot(up) * y);
  };
  const arc = isStraight(yScale, chord) ? getChord(from, to) : round;

  const topTurn = getLookQuaternion(getPartAcross(topIn, top.node.direction), up);
  const bottomTurn = getLookQuaternion(getPartAcross(bottomIn, bottom.node.direction), up);
  const outer: Profile = (parameter) => {
    const p = Math.max(0, Math.min(1, parameter));
    return new Vector3(1, 0, 0).applyQuaternion(bottomTurn.clone().slerp(topTurn, p)).add(arc(1 - p));
  };
  return [arc, outer];
}
