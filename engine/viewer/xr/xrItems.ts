/*
 * Turns the state of a session into render tasks for the aiming aids, controllers, hands, lasers
 * and hit markers. Poses arrive in metres in room space, and one matrix, computed at the start of
 * collectRenderTasks, carries them into the scene. The overlay pass reuses that matrix and must
 * come second in a frame. Models are loaded elsewhere and may be null, in which case they are left
 * out or, for a hand, replaced by spheres.
 */
import { Matrix4, Vector3 } from "../../core/math";
import { getRotationBetweenDirections } from "../../core/math/mathHelpers";
import { createSphere } from "../../geometry/builders/sphere";
import { MaterialPBR } from "../../materials/materialPbr";
import type { RenderScene } from "../../render/scene/renderScene";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { beginMeshTask } from "../../scene/meshTask";
import type { Plugin } from "../../scene/plugin/plugin";
import type { WebXRManager } from "./webXRManager";
import type { XRHand } from "./xrHand";
import { boneNameToIndex, HAND_JOINT_CORRECTION, type RoomPose, XR_LASER_SETTINGS } from "./xrRecords";

/**
 * Models are built in millimetres, while poses are in metres.
 */
const METRES_PER_UNIT = 0.001;
const fromModel = (turn: number) =>
  new Matrix4().makeRotationX(turn).scale(new Vector3().setScalar(METRES_PER_UNIT));

// From the space of a model to the pose that it is drawn at
const CONTROLLER = fromModel(1.2 * Math.PI);
/**
 * Turns the model's z axis upwards, so that what faces along z lies flat on the aimed pose.
 */
const RETICLE = fromModel(-0.5 * Math.PI);
/**
 * 15 cm below and 45 cm in front of the eyes. The position is set after the scaling and so is in
 * metres.
 */
const MESSAGE = fromModel(0).setPosition(0, -0.15, -0.45);
const BONE = new Matrix4().makeRotationFromQuaternion(HAND_JOINT_CORRECTION);

const LASER_PIECE_LENGTH_M = 0.1;
/**
 * Keeps an empty piece from getting a scale of zero, which would make its matrix impossible to
 * invert.
 */
const MIN_PIECE_LENGTH_M = 1e-6;
const JOINT_SPHERE = createSphere({ radius: 1, widthSegments: 8, heightSegments: 4 });
const BUTTON_GLOW = { pressed: new Vector3(0, 1, 0), touched: new Vector3(1, 1, 0), idle: new Vector3() };
const IDENTITY = new Matrix4();
const ONE = new Vector3(1, 1, 1);
const FORWARD = new Vector3(0, 0, -1);
/**
 * Scratch for values that are used up at once. A later call overwrites it.
 */
const vector = new Vector3();

/** The lengths of the laser's three pieces for a hit at that distance, in metres. */
export function fitLaser(distance: number = XR_LASER_SETTINGS.maxLaserLength): number[] {
  const { startOffset, maxMidLength } = XR_LASER_SETTINGS;
  // The offset stays free at both ends, and a hit nearer than two offsets gives three zero
  // lengths.
  const length = Math.max(distance - 2 * startOffset, 0);
  // A short laser has no middle: 0.05 m is split into two pieces of 0.025 m.
  const start = Math.min(LASER_PIECE_LENGTH_M, length / 2);
  const mid = Math.min(length - 2 * start, maxMidLength);
  // Whatever the capped middle can't take goes to the last piece, so the three always sum to the
  // full length.
  return [start, mid, length - start - mid];
}

function createJointMaterial(): MaterialPBR {
  return Object.assign(new MaterialPBR(), { baseColor: new Vector3(0.4, 0.4, 0.4), emissionMultiplier: 1 });
}

/** Collects what a session draws besides the scene. These are in room space, and are transformed to scene space. */
export class XRItems {
  /**
   * Valid from collectRenderTasks until the scene transform changes.
   */
  private readonly toScene = new Matrix4();
  /**
   * One per hand, since both may glow in different colors within one frame.
   */
  private readonly jointMaterials = [createJointMaterial(), createJointMaterial()];

  constructor(private readonly xr: WebXRManager) {}

  collectRenderTasks(scene: RenderScene): void {
    const { xr } = this;
    const { models, placement, view } = xr;
    // First, because every pose below is multiplied by it.
    this.toScene.copy(view.sceneTransformMatrix).invert();
    if (!placement.isPlaced) {
      this.addModel(scene, models.targetFloor, placement.aim, RETICLE);
      const message = placement.hasHit ? models.messagePlace : models.messageAim;
      // The message hangs from the viewer's pose and so moves with the head, while the reticle
      // stays at the aim.
      if (!xr.isSingleScreen) this.addModel(scene, message, view.transform, MESSAGE);
    }
    xr.lightEstimation?.directionalLight.collectRenderTasks(scene, IDENTITY);

    for (const [side, hand] of xr.hands.entries()) {
      const isRight = hand === xr.xrHandRight;
      if (!hand.isActive) continue;
      if (!hand.activeHand)
        this.addController(scene, hand, isRight ? models.controllerRight : models.controllerLeft);
      else if (models.hand) this.addSkinnedHand(scene, hand, models.hand, isRight);
      else this.addJointSpheres(scene, hand, this.jointMaterials[side]);
      if (!xr.isVisionPro) this.addLaser(scene, hand);
    }
  }

  /** Marks where the rays hit, facing the viewer and at a constant apparent size. */
  collectOverlayRenderTasks(scene: RenderScene): void {
    const { xr } = this;
    const { view, models } = xr;
    if (xr.isSingleScreen || !models.targetIntersection || !models.targetIntersectionPressed) return;
    for (const { pointerWorldPosition: hit, isPinching } of xr.hands) {
      if (!hit || (xr.isVisionPro && !isPinching)) continue;
      const gaze = FORWARD.clone().transformDirection(view.transform).transformDirection(this.toScene);
      const distance = vector.copy(hit).applyMatrix4(view.sceneTransformMatrix).distanceTo(view.headPosition);
      // At twice the distance the marker is twice as large. Dividing by the placement's scale
      // cancels the scaling of the scene.
      const size = vector.setScalar((2 * distance) / xr.placement.getScale(xr.settings));
      const matrix = new Matrix4().compose(hit, getRotationBetweenDirections(gaze, FORWARD), size);
      const marker = isPinching ? models.targetIntersectionPressed : models.targetIntersection;
      marker.collectRenderTasks(scene, matrix, null);
    }
  }

  /** Tasks keep their matrices, so each is a new one. */
  private matrixOf({ position, orientation }: RoomPose): Matrix4 {
    return new Matrix4().compose(position, orientation, ONE).premultiply(this.toScene);
  }

  private addModel(scene: RenderScene, model: Plugin | null, pose: Matrix4, toPose: Matrix4): void {
    // Read from the right: model to pose, pose to room, room to scene.
    model?.collectRenderTasks(scene, this.toScene.clone().multiply(pose).multiply(toPose), null);
  }

  private addController(scene: RenderScene, hand: XRHand, model: Plugin | null): void {
    for (const [i, { pressed, touched }] of hand.buttons.entries()) {
      const material = model?.children.find((child) => child.getName() === `button${i}`)?.getActiveMaterial();
      // A pressed button shows the pressed color even though it is usually touched as well.
      const glow = BUTTON_GLOW[pressed ? "pressed" : touched ? "touched" : "idle"];
      if (material instanceof MaterialPBR && !material.emissionColor.equals(glow))
        material.emissionColor = glow;
    }
    this.addModel(scene, model, hand.controllerTransform, CONTROLLER);
  }

  private addJointSpheres(scene: RenderScene, hand: XRHand, material: MaterialPBR): void {
    material.emissionColor = hand.getFeedbackColor(vector);
    for (const joint of hand.joints) {
      // The sphere has radius 1, so the joint's radius serves directly as its scale.
      const task = beginMeshTask(this.matrixOf(joint).scale(vector.setScalar(joint.radius)), JOINT_SPHERE);
      task.facesMaterial = material;
      scene.addMeshTask(task);
    }
  }

  private addSkinnedHand(scene: RenderScene, hand: XRHand, model: Plugin, isMirrored: boolean): void {
    for (const mesh of model.getChildrenAndThisRecursive()) {
      // Only meshes skinned to the full set of joints can follow the hand.
      if (!(mesh instanceof BufferObject) || mesh.skinJoints.length !== hand.joints.length) continue;
      const matrices = mesh.skinJoints.map(({ joint: bone, inverseBindMatrix }) => {
        const joint = hand.joints[boneNameToIndex(bone?.getName() ?? "")];
        // The bone has to be a direct child of the model, because the scale below is taken from
        // its own matrix alone.
        if (!joint || bone?.parent !== model) throw new Error(`missing bone: ${bone?.getName()}`);
        const unit = METRES_PER_UNIT * bone.getMatrix().getMaxScaleOnAxis();
        // One model serves both sides. Negating x mirrors it for the right hand.
        vector.set(isMirrored ? -unit : unit, unit, unit);
        // A vertex goes from its bind pose to the bone, is scaled to metres and mirrored, turned
        // by the joint correction, and then moved to the tracked joint and into the scene.
        return this.matrixOf(joint).multiply(BONE).scale(vector).multiply(inverseBindMatrix);
      });
      // The joint matrices already hold the whole way to the scene, so this one carries only the
      // sign of the mirroring.
      mesh.collectRenderTasks(scene, new Matrix4().makeScale(isMirrored ? -1 : 1, 1, 1), null, matrices);
    }
  }

  private addLaser(scene: RenderScene, { laser, pointerWorldPosition: hit }: XRHand): void {
    const { models, view } = this.xr;
    // In metres, measured in room space. Without a hit it stays undefined, and fitLaser falls back
    // to its maximum length.
    const distance = hit
      ? vector.copy(hit).applyMatrix4(view.sceneTransformMatrix).distanceTo(laser.position)
      : undefined;
    const lengths = fitLaser(distance);
    const width = METRES_PER_UNIT * XR_LASER_SETTINGS.widthMultiplier;
    let offset: number = XR_LASER_SETTINGS.startOffset;
    for (const [i, piece] of models.laserPieces?.entries() ?? []) {
      // A piece is modelled 0.1 m long, so a length of 0.2 m gives 0.001 * 0.2 / 0.1 = 0.002,
      // twice the plain unit scale.
      const stretch = (METRES_PER_UNIT * Math.max(lengths[i], MIN_PIECE_LENGTH_M)) / LASER_PIECE_LENGTH_M;
      // The ray runs along -z, hence the negative offset.
      const place = new Matrix4().makeScale(width, width, stretch).setPosition(0, 0, -offset);
      const task = beginMeshTask(this.matrixOf(laser).multiply(place), piece.geometry);
      task.facesMaterial = piece.getActiveMaterial();
      scene.addMeshTask(task);
      // Advances by the true length, not the enforced minimum. For a hit at 0.5 m the pieces start
      // at 0.05, 0.15 and 0.35 m, and the last ends at 0.45 m.
      offset += lengths[i];
    }
  }
}
