/*
 * Sets up a scene whose flat, glowing colours let a test tell from one pixel what is drawn there.
 * The cubes are added while the fields are initialised, then the constructor sets the background,
 * effects and camera. Tests can add cubes, cameras and interactions before the project is opened
 * in a viewer, and turn a pixel they read back into a colour name.
 */
import { Color, Vector3 } from "../../core/math";
import { Interaction } from "../../interactions/model/interaction";
import type { InteractionAction } from "../../interactions/model/interactionAction";
import { InteractionTrigger } from "../../interactions/model/interactionTrigger";
import type { InteractionTriggerType } from "../../interactions/model/interactionTypes";
import type { ObjectReference } from "../../interactions/model/objectReference";
import { TestProject } from "../../loading/testing/testProject";
import { BackgroundType } from "../../materials/environment/bgOptions";
import { box, glowing, type RGB } from "../../render/testing/testModels";
import { Camera } from "../../scene/cameras/camera";
import { BufferObject } from "../../scene/meshes/bufferObject";

const UP = new Vector3(0, 0, 1);

/** Two glowing cubes before a blue background, seen from the front at a distance of 500: "Red" left, "Green" right. */
export class TestScene extends TestProject {
  /**
   * Field initialisers run after the base constructor and before the rest of this one, so
   * `addCube` can't rely on anything set below.
   */
  readonly red = this.addCube("Red", [1, 0, 0], -80);
  readonly green = this.addCube("Green", [0, 1, 0], 80);

  constructor() {
    super();
    const { background, twoRendererSettings: effects } = this.library.rendererSettings;
    background.type = BackgroundType.COLOR;
    background.backgroundColor = new Color(0, 0, 1);
    // These effects would shade the plain colours that tests compare.
    effects.ssaoSettings.enabled = effects.ssrSettings.enabled = effects.pcssSettings.enabled = false;
    this.camera.setView(new Vector3(0, -500, 0), new Vector3(), UP);
    // The same proportions as the default 160 by 120 host of `TestApp`.
    this.camera.setAspect(4 / 3);
  }

  addCube(name: string, color: RGB, x: number): BufferObject {
    const cube = new BufferObject(box(60));
    cube.setActiveMaterial(null, glowing(color));
    cube.setPosition(new Vector3(x, 0, 0));
    return this.add(cube, name);
  }

  /** It looks at the origin. */
  addCamera(name: string, position: Vector3): Camera {
    const camera = new Camera();
    camera.setView(position, new Vector3(), UP);
    camera.setAspect(4 / 3);
    return this.add(camera, name);
  }

  on(
    type: InteractionTriggerType,
    object: ObjectReference | null,
    ...actions: InteractionAction[]
  ): Interaction {
    const interaction = new Interaction(undefined, {
      triggers: [new InteractionTrigger(type, object)],
      actions,
    });
    this.library.interactions.add(interaction);
    return interaction;
  }
}

/** The channel that outshines the others. */
export function colorName([r, g, b]: readonly number[]): string {
  // A colour counts if its channel reaches 100 and the other two together don't exceed it. So 200,
  // 40, 30 is "red", as 270 is at most 400, while 200, 150, 100 sums to 450 and is reported as
  // grey with its numbers. An alpha value after the three is ignored.
  const top = Math.max(r, g, b);
  return top < 100 || r + g + b > 2 * top
    ? `grey ${r} ${g} ${b}`
    : ["red", "green", "blue"][[r, g, b].indexOf(top)];
}
