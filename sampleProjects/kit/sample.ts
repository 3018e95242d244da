import { Variable } from "../../engine/expressions/variable";
import { Animation } from "../../engine/interactions/animation/animation";
import { Interaction } from "../../engine/interactions/model/interaction";
import type { InteractionAction } from "../../engine/interactions/model/interactionAction";
import { InteractionTrigger } from "../../engine/interactions/model/interactionTrigger";
import type { InteractionTriggerType } from "../../engine/interactions/model/interactionTypes";
import { TransformationState } from "../../engine/interactions/transitions/transformationState";
import { TestProject } from "../../engine/loading/testing/testProject";
import { MaterialPBR } from "../../engine/materials/materialPbr";
import { Hotspot } from "../../engine/objects/hotspot/hotspot";
import type { Plugin } from "../../engine/scene/plugin/plugin";
import type { UserInterface } from "../../engine/ui/model/userInterface";
import { action, outline, refer, type Target } from "./actions";
import type { Point } from "./curves";
import { at } from "./objects";
import { createCamera, lightScene, type Studio } from "./studio";
import { bottomPanel, button, floatingPanel, heading, noteCard, sidePanel } from "./widgets";

/** The values of one property, such as "euler_z" in degrees, at times in seconds. */
export type Track = readonly [
  object: Plugin,
  path: string,
  keys: readonly (readonly [time: number, value: number])[],
];

/** The sizes of the viewer that each layout of the panel is for. */
const LAYOUTS = {
  wide: "(width > 960px) and (height > 480px)",
  narrow: "(width <= 960px) and ((height > 480px) or (width <= 520px))",
  /** A phone on its side. */
  low: "(width > 520px) and (height <= 480px)",
};

/** A sample project while it is being put together. */
export class Sample {
  readonly project = new TestProject();
  readonly library = this.project.library;

  add(...objects: Plugin[]): void {
    for (const object of objects) this.library.add(object);
  }

  variable(name: string, input: string | number): Variable {
    const variable = new Variable({ name, input: String(input) });
    this.library.variableLibrary.add(variable);
    return variable;
  }

  animation(name: string, ...tracks: Track[]): Animation {
    const animation = new Animation(name);
    for (const [plugin, path, keys] of tracks) {
      const unit = path.startsWith("euler") ? Math.PI / 180 : 1;
      for (const [time, value] of keys)
        animation.setKeyframe(null, { plugin, path, time, value: value * unit });
    }
    animation.end = Math.max(...tracks.flatMap(([, , keys]) => keys.map(([time]) => time)));
    this.library.animations.add(animation);
    return animation;
  }

  on(type: InteractionTriggerType, target: Target | null, ...actions: InteractionAction[]): Interaction {
    for (const { additionalData } of actions) {
      const state = additionalData.transformation?.data;
      if (state instanceof TransformationState) this.library.transformationStates.add(state);
    }
    const triggers = [new InteractionTrigger(type, target && refer(target))];
    const interaction = new Interaction(target?.getName() ?? "Start", { triggers, actions });
    this.library.interactions.add(interaction);
    return interaction;
  }

  /** Outlines the object under the pointer, to show that it takes a click. */
  onClick(object: Plugin, ...actions: InteractionAction[]): void {
    this.on("ON_MOUSE_ENTER", object, outline(object, "HIGHLIGHT_ACTIVATE"));
    this.on("ON_MOUSE_EXIT", object, outline(object, "HIGHLIGHT_DEACTIVATE"));
    this.on("ON_CLICK", object, ...actions);
  }

  button(label: string, ...actions: InteractionAction[]): UserInterface {
    const element = button(label);
    this.on("ON_CLICK", element, ...actions);
    return element;
  }

  /** A marker that opens a note. */
  hotspot(position: Point, title: string, note: string): void {
    const marker = at(new Hotspot(undefined, title), position);
    Object.assign(marker.settings, {
      activeCustomDimensions: true,
      customWidth: 24,
      activeHoverSize: true,
      hoverSize: 28,
      fade: 0.15,
    });
    const card = noteCard(title, note);
    card.setName(title);
    card.setVisible(false);
    this.add(marker);
    this.library.uiLibrary.add(card);
    this.on(
      "ON_CLICK",
      marker,
      action("VISIBILITY_SHOW", refer(card), { relativeTo: refer(marker), autoHide: true }),
    );
  }

  /** The controls are made once for each layout. */
  panel(title: string, subtitle: string, createControls: () => UserInterface[]): void {
    const panels = {
      wide: floatingPanel(heading(title, subtitle), ...createControls()),
      narrow: bottomPanel(...createControls()),
      low: sidePanel(...createControls()),
    };
    for (const layout of ["wide", "narrow", "low"] as const) {
      const panel = panels[layout];
      // No trigger fires on a resize, so a breakpoint condition would only choose once.
      panel.settings.customCss = `@container not (${LAYOUTS[layout]}) { :host { display: none !important; } }`;
      this.library.uiLibrary.add(panel);
    }
  }

  /** Lights the finished scene and returns its archive. */
  async pack(studio: Studio): Promise<Uint8Array<ArrayBuffer>> {
    const { project, library } = this;
    await Promise.all(library.getAllRecursive().map((object) => object.waitTillReady()));
    for (const material of library.materials.getAll())
      if (material instanceof MaterialPBR) material.lightmapEnabled = false;
    lightScene(library, studio);
    project.camera = createCamera(studio.view);
    project.attachedCamera = project.add(createCamera(studio.view), "Camera");
    await Promise.all([
      library.textures.awaitTextureLoad(),
      library.rendererSettings.background.hdrOptions.hdrImage?.load(),
    ]);
    const archive = await project.pack();
    if (project.problems.length > 0)
      throw new Error(project.problems.map(({ message }) => message).join("\n"));
    return archive;
  }
}
