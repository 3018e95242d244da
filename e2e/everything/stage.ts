/*
 * Builds the interactive part of the scene and the docked panel that controls it. The cast
 * supplies the objects, a single Script ties interactions to them, and the resulting buttons and
 * lamps are laid out in columns beside widgets bound to the same cast. The panel is put together
 * last, since it needs the finished list of lamps.
 */
import { chunkArrayInGroups } from "../../engine/api/qeltFetch";
import type { Camera } from "../../engine/scene/cameras/camera";
import type { Plugin } from "../../engine/scene/plugin/plugin";
import type { UserInterface } from "../../engine/ui/model/userInterface";
import { ColorData } from "../../engine/ui/model/widgets/colorData";
import { ContainerData } from "../../engine/ui/model/widgets/containerData";
import { Customizer } from "../../engine/ui/model/widgets/customizer";
import { CustomizerSettings } from "../../engine/ui/model/widgets/customizerSettings";
import { DividerData } from "../../engine/ui/model/widgets/dividerData";
import { EmbedData } from "../../engine/ui/model/widgets/embedData";
import { ImageData } from "../../engine/ui/model/widgets/imageData";
import type { Sample } from "../../sampleProjects/kit/sample";
import { bound, choice, column, slider, swatches, textField, widget } from "../../sampleProjects/kit/widgets";
import { type Cast, createCast } from "./cast";
import { PANEL_WIDTH } from "./grid";
import { addActions, addConditions, addTriggers, Script } from "./script";

/**
 * These work on the same things as the buttons: the slider shares its variable with SET_VARIABLE,
 * whose result of 80 lies within the slider's 20 to 100.
 */
function createWidgets({ props, height, word, image, tint }: Cast): UserInterface[] {
  return [
    choice("Shape", props.Switcher),
    swatches("Paint", props.Chameleon),
    slider("Height {height}", height, { min: 20, max: 100 }),
    textField("Word", word),
    widget(new DividerData(), { paddingX: 0, paddingY: 4 }),
    widget(new ImageData(), { texture: image, paddingX: 0, paddingY: 0, heightType: "FIXED", height: 20 }),
    widget(new EmbedData(), {
      type: "code",
      code: "<div>Embedded</div>",
      paddingX: 0,
      paddingY: 0,
      height: 20,
    }),
    bound(widget(new ColorData(), { paddingX: 0, paddingY: 0 }), tint),
  ];
}

/**
 * Adds the interactions and their panel, and returns the objects that they change. The panel has a button for each type of
 * action, and a lamp for each type of trigger and condition.
 */
export async function createStage(
  sample: Sample,
  gallery: Plugin,
  closeUp: Camera,
): Promise<Record<string, Plugin>> {
  const cast = await createCast(sample);
  const script = new Script(sample);
  // addTriggers runs while this object is being built, so `called` exists before the conditions
  // and actions refer to it.
  const subjects = { ...cast, gallery, closeUp, called: addTriggers(script, cast) };
  addConditions(script, subjects);
  const buttons = addActions(script, subjects);

  // The 39 buttons fill four columns, the lamps one and the eight widgets two. Seven columns of
  // 100, six gaps of 4 and a padding of 4 on both sides come to 732, which fits PANEL_WIDTH, 740.
  // Another column would not.
  const columns = [
    ...chunkArrayInGroups(buttons, 10),
    script.lamps,
    ...chunkArrayInGroups(createWidgets(cast), 4),
  ].map((elements) => widget(column(1, ...elements), { widthType: "FIXED", width: 100 }));
  const row = widget(
    new ContainerData(),
    { paddingX: 0, paddingY: 0, gap: 4, alignElements: "LEFT_TOP" },
    ...columns,
  );
  sample.library.uiLibrary.add(
    widget(
      new Customizer(new CustomizerSettings("DOCKED")),
      { position: "RIGHT", width: PANEL_WIDTH, paddingX: 4, paddingY: 4, alignElements: "LEFT_TOP" },
      row,
    ),
  );
  return cast.props;
}
