// biome-ignore-all lint/suspicious/noTemplateCurlyInString: texts of widgets have templates of their own
import { ColorMode } from "../../../core/enums";
import { Vector2, Vector3 } from "../../../core/math";
import { Variable } from "../../../expressions/variable";
import type { ActionData } from "../../../interactions/model/additionalData";
import { Interaction } from "../../../interactions/model/interaction";
import { InteractionAction } from "../../../interactions/model/interactionAction";
import { InteractionTrigger } from "../../../interactions/model/interactionTrigger";
import type { ObjectReference } from "../../../interactions/model/objectReference";
import type { SceneLibrary } from "../../../library/sceneLibrary";
import { MaterialPBR } from "../../../materials/materialPbr";
import { Hotspot } from "../../../objects/hotspot/hotspot";
import { PrimitiveBox } from "../../../objects/primitives/primitiveBox";
import { PrimitiveCone } from "../../../objects/primitives/primitiveCone";
import { PrimitiveSphere } from "../../../objects/primitives/primitiveSphere";
import { ObjectSwitcher } from "../../../scene/groups/objectSwitcher";
import type { Plugin } from "../../../scene/plugin/plugin";
import type { UserInterface } from "../../model/userInterface";
import { ButtonData } from "../../model/widgets/buttonData";
import { ColorData } from "../../model/widgets/colorData";
import { ContainerData } from "../../model/widgets/containerData";
import { Customizer } from "../../model/widgets/customizer";
import { CustomizerSettings } from "../../model/widgets/customizerSettings";
import { DividerData } from "../../model/widgets/dividerData";
import { EmbedData } from "../../model/widgets/embedData";
import { ImageData } from "../../model/widgets/imageData";
import { InputFieldData } from "../../model/widgets/inputFieldData";
import { MaterialSwitcherData } from "../../model/widgets/materialSwitcherData";
import { ObjectSwitcherData } from "../../model/widgets/objectSwitcherData";
import { SliderData } from "../../model/widgets/sliderData";
import { TextData } from "../../model/widgets/textData";

/**
 * The colour is an input text, so it may be a literal such as "#5d7a54" or the name of a variable.
 */
function material(name: string, baseColorInput: string): MaterialPBR {
  const result = Object.assign(new MaterialPBR(), { baseColorInput });
  result.setName(name);
  return result;
}

/**
 * Gives the object exactly these materials. Its initial ones are removed only after the new ones
 * are in, and the first new one alone is added with true as the last argument.
 */
function solid<Kind extends Plugin>(object: Kind, name: string, ...materials: MaterialPBR[]): Kind {
  object.setName(name);
  const initial = object.getMaterialList();
  for (const [index, each] of materials.entries()) object.addMaterialToList(null, each, true, index === 0);
  for (const each of initial) object.removeMaterialFromList(null, each);
  return object;
}

/**
 * Overwrites just the settings that are named, so the others keep the defaults of their kind. The
 * children are attached in the order of the arguments.
 */
function widget<Kind extends UserInterface>(
  element: Kind,
  settings: Partial<Kind["settings"]> = {},
  ...children: UserInterface[]
): Kind {
  Object.assign(element.settings, settings);
  for (const child of children) element.setChild(child);
  return element;
}

/**
 * Changes the existing font settings in place, which keeps their other values. The line distance
 * is a multiple of the size: 11 × 1.3 gives 14.3.
 */
function text(expressionInput: string, fontSize = 11): TextData {
  const element = widget(new TextData(), { expressionInput });
  Object.assign(element.settings.fontSettings, { fontSize, distanceY: 1.3 });
  return element;
}

/** A pedestal with an exchangeable top, two hotspots, and panels with a widget of every kind, named by their keys. */
export function fillShowroom(library: SceneLibrary): void {
  // The inputs are expressions, which is why the text of the label has quotes of its own inside
  // the string. The names matter, because the position, a material and the texts below refer to
  // them.
  const variables = {
    lift: new Variable({ name: "lift", input: "20" }),
    tint: new Variable({ name: "tint", input: "#e07a3f" }),
    label: new Variable({ name: "label", input: '"Studio"' }),
  };
  for (const variable of Object.values(variables)) library.variableLibrary.add(variable);

  const finishes = [material("Moss", "#5d7a54"), material("Ink", "#27324a"), material("Sand", "#d9c6a0")];
  const pedestal = solid(new PrimitiveBox(), "Pedestal", ...finishes);
  // The base colour is the name of a variable here, so the ball depends on the same value that the
  // picker and the hex field refer to.
  const ball = solid(new PrimitiveSphere(), "Ball", material("Tinted", "tint"));
  const cone = solid(new PrimitiveCone(), "Cone", material("Chalk", "#eeeeee"), material("Coal", "#222222"));
  // The ball and the cone become children of the switcher, which makes them the choices of the
  // shape widget. Only the switcher is added to the library, not its variants.
  const top = new ObjectSwitcher("Top");
  for (const variant of [ball, cone]) top.setChild(variant);
  // With lift at its initial 20, the expression gives a height of 120. At the slider's maximum of
  // 80 it would be 180.
  top.setPositionComponentFromExp("100 + lift", "position_z");
  // The two hotspots sit on opposite sides of the pedestal along the y axis, at different heights.
  const [front, back] = [new Hotspot(undefined, "Front"), new Hotspot(undefined, "Back")];
  front.setPosition(new Vector3(0, -56, 60));
  back.setPosition(new Vector3(0, 56, 20));
  for (const object of [pedestal, top, front, back]) library.add(object);

  // The keys serve as the names of the widgets further down, so renaming one changes how it is
  // found. Each of these widgets also has to be placed in a panel below, since only panels are
  // added to the library.
  const ui = {
    finish: widget(new MaterialSwitcherData(), {
      displayName: true,
      swatchSize: 32,
      borderRadius: 16,
      borderThickness: 2,
    }),
    shape: widget(new ObjectSwitcherData()),
    coneFinish: widget(new MaterialSwitcherData(), { style: "SELECT", autoHide: true, heightType: "FIXED" }),
    readout: text("Lift: ${lift} mm"),
    slider: widget(new SliderData(), { max: 80 }),
    number: widget(new InputFieldData(), { inputType: "number", rangeEnabled: true, min: 10, max: 80 }),
    picker: widget(new ColorData()),
    hex: widget(new InputFieldData(), { inputType: "color", colorType: ColorMode.HEX }),
    title: text("${label} pedestal", 18),
    name: widget(new InputFieldData()),
    image: widget(new ImageData(), { heightType: "FIXED", height: 110 }),
    button: widget(new ButtonData(), { expressionInput: "Details", paddingX: 0, classList: ["wide"] }),
  };
  // The arguments are in the order in which the widgets are attached. The arrays only group them:
  // the first part is about the look of the pedestal, the second about its variables.
  const docked = widget(
    new Customizer(new CustomizerSettings("DOCKED")),
    { position: "RIGHT", width: 248, alignElements: "LEFT_TOP" },
    ...[
      ui.title,
      ui.name,
      new DividerData(),
      text("Finish"),
      ui.finish,
      text("Top"),
      ui.shape,
      ui.coneFinish,
    ],
    ...[new DividerData(), ui.readout, ui.slider, ui.number, text("Colour"), ui.picker, ui.hex],
  );
  // The selector of the custom CSS goes with the class "wide" that ui.button was given. The second
  // button in the container is not given that class, so the two can be compared.
  const floating = widget(
    new Customizer(),
    { position: "LEFT_BOTTOM", borderRadius: 12, customCss: ".wide > button { letter-spacing: 2px; }" },
    ui.image,
    widget(new ContainerData(), { paddingY: 0 }, ui.button, widget(new ButtonData(), { paddingX: 0 })),
  );
  // Starts hidden and appears through the interactions at the end.
  const card = widget(
    new Customizer(),
    { width: 180, margin: new Vector2(20, 20), backgroundOpacity: 0.8, blurEnabled: true, borderRadius: 8 },
    text("Solid oak", 13),
    widget(new EmbedData(), {
      type: "code",
      code: '<div onclick="alert(1)">Oiled by hand.</div>',
      height: 40,
    }),
  );
  // This panel has no widgets. It is the target of the hide action, so that one click runs two
  // actions on different panels.
  const otherCard = new Customizer();
  for (const hidden of [card, otherCard]) hidden.setVisible(false);
  // Each row holds a reference and then the widgets that work on it. The slider and the number
  // field share lift, so both stand for one value. The cone has a switcher for its own materials,
  // apart from that of the pedestal. "as const" keeps the rows as tuples, so the loop can tell the
  // reference from the widgets by type.
  const references = [
    [pedestal, ui.finish],
    [top, ui.shape],
    [cone, ui.coneFinish],
    [variables.lift, ui.slider, ui.number],
    [variables.tint, ui.picker, ui.hex],
    [variables.label, ui.name],
  ] as const;
  for (const [reference, ...elements] of references)
    for (const element of elements) element.setReferenceObject(reference);
  // Dividers, the container and the texts made in place have no key, so they get no name here.
  for (const [name, element] of Object.entries({ ...ui, docked, floating, card, otherCard }))
    element.setName(name);
  for (const panel of [docked, floating, card, otherCard]) library.uiLibrary.add(panel);

  // Adds one interaction with two actions, which show the card and hide the other one. The given
  // data is spread last, so it wins over the defaults of the action, and what it doesn't mention
  // stays.
  const showCardOnClick = (clicked: ObjectReference, data: ActionData) => {
    const action = new InteractionAction("VISIBILITY_SHOW", { type: "UI", data: card });
    action.additionalData = { ...action.additionalData, ...data };
    const triggers = [new InteractionTrigger("ON_CLICK", clicked)];
    const actions = [action, new InteractionAction("VISIBILITY_HIDE", { type: "UI", data: otherCard })];
    library.interactions.add(new Interaction("Show the card", { triggers, actions }));
  };
  // From the hotspot, the card is placed relative to the object that was clicked, with autoHide
  // on.
  showCardOnClick(
    { type: "PLUGIN", data: front },
    { relativeTo: { type: "PLUGIN", data: front }, autoHide: true },
  );
  // From the button, it is placed relative to the pointer, and autoHide is left as the action has
  // it.
  showCardOnClick({ type: "UI", data: ui.button }, { relativeTo: { type: "POINTER" } });
}
