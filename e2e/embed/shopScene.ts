/*
 * Builds the scene that the embedding tests pack into an archive and import into the viewer. The
 * constructor adds a switcher with two seats to the cubes of the test scene; `withEverything` adds
 * the rest and returns the scene, so that packing can follow in one chain. The tests address
 * objects, materials and animations by the names given here and compute with the positions and
 * times, so a change to either has to be made on both sides.
 */
import { Vector3 } from "../../engine/core/math";
import { QeltEvent } from "../../engine/core/model/qeltEvent";
import { Variable } from "../../engine/expressions/variable";
import { Animation } from "../../engine/interactions/animation/animation";
import { InteractionAction } from "../../engine/interactions/model/interactionAction";
import { ref } from "../../engine/interactions/testing/testParts";
import { MaterialPBR } from "../../engine/materials/materialPbr";
import { BooleanOperator } from "../../engine/modifiers/mesh/boolean/booleanOperator";
import { PrimitiveBox } from "../../engine/objects/primitives/primitiveBox";
import { createTestFont } from "../../engine/objects/text/testing/testFont";
import { Text3D } from "../../engine/objects/text/text3D";
import { ObjectSwitcher } from "../../engine/scene/groups/objectSwitcher";
import type { Plugin } from "../../engine/scene/plugin/plugin";
import { TestScene } from "../../engine/viewer/testing/testScene";

/** The two cubes, and far above them, out of view, the switcher "Model" of a "Chair" and a "Stool" in four finishes. */
export class ShopScene extends TestScene {
  constructor() {
    super();
    const switcher = this.addOutOfView(new ObjectSwitcher(), "Model");
    // Both seats share these four material instances, so editing one changes Chair and Stool
    // alike. The first starts out active.
    const finishes = ["Oak/Matte", "Ash/Matte", "Oak", "Ash"].map((name) => {
      const material = new MaterialPBR();
      material.setName(name);
      return material;
    });
    for (const name of ["Chair", "Stool"]) {
      const seat = this.add(new PrimitiveBox(), name, switcher);
      seat.setActiveMaterial(null, finishes[0]);
      for (const finish of finishes.slice(1)) seat.addMaterialToList(null, finish, true, false);
    }
  }

  /** A text, a boolean, an animation, an event that is echoed, and a click that asks for an image. */
  withEverything(): this {
    const { library, red, green } = this;
    const text = this.addOutOfView(new Text3D(undefined, "Hi"), "Sign");
    text.settings.font = createTestFont();
    const operator = this.addOutOfView(new BooleanOperator(), "Cut");
    for (const name of ["Tool", "Block"]) this.add(new PrimitiveBox(), name, operator);

    const animation = new Animation("Lift");
    // The value is ten times the time: 0 at the start and 40 at 4, hence 20 at half of the
    // animation.
    for (const time of [0, 4])
      animation.setKeyframe(null, { plugin: text, path: "position_x", time, value: time * 10 });
    animation.end = 4;
    library.animations.add(animation);

    const [ping, pong] = [new QeltEvent("label"), new QeltEvent("labels")];
    for (const event of [ping, pong]) library.qeltEventLibrary.add(event);
    library.variableLibrary.add(new Variable({ name: "label", input: "0" }));
    // An event "label" from the host is answered with "labels", which lets a test observe both
    // directions.
    this.on("ON_EVENT", ref("EVENT", ping), new InteractionAction("SEND_EVENT", ref("EVENT", pong)));

    // The click is on the green cube, but the image goes to the material of the red one. Two slots
    // are open, so there are two upload targets.
    const print = red.getActiveMaterial();
    print?.setName("Print");
    const slots = { color: true, opacity: false, emission: true };
    this.on(
      "ON_CLICK",
      ref("PLUGIN", green),
      new InteractionAction("UPLOAD_IMAGE", ref("MATERIAL", print), slots),
    );
    return this;
  }

  private addOutOfView<Kind extends Plugin>(object: Kind, name: string): Kind {
    // At distance 500 the tests' front view reaches about 158 units up, far less than 5000.
    object.setPosition(new Vector3(0, 0, 5000));
    return this.add(object, name);
  }
}
