/*
 * Checks the questions that can be put to a whole scene and to its separate libraries: which
 * objects show, which selections, textures and credits are in use, and what can be exported. Each
 * test builds a small scene in which the items are reached by different routes, so that a query
 * which skips a route or returns too much fails. Results are mostly compared by name.
 */
import { describe, expect, it, vi } from "vitest";
import { QeltEvent } from "../core/model/qeltEvent";
import { createInternalCredits } from "../core/settings/credits";
import { QeltBufferGeometry } from "../geometry/triangleArrays/bufferGeometry";
import { Animation } from "../interactions/animation/animation";
import { makeMaterial, makeTexture } from "../loading/testing/everyKind";
import { ClippingPlane } from "../objects/clipping/clippingPlane";
import { Hotspot } from "../objects/hotspot/hotspot";
import { Camera } from "../scene/cameras/camera";
import { BufferObject } from "../scene/meshes/bufferObject";
import type { Plugin } from "../scene/plugin/plugin";
import { PluginSelection } from "../scene/selection/pluginSelection";
import { QeltFont } from "../ui/model/qeltFont";
import { Customizer } from "../ui/model/widgets/customizer";
import { ImageData } from "../ui/model/widgets/imageData";
import { MaterialSwitcherData } from "../ui/model/widgets/materialSwitcherData";
import { group, material, mesh, names, plugin, switcher, TestScene } from "./testing/testScene";

describe("the scene", () => {
  it("reports what kinds of objects it has, and which of them show", () => {
    // The last object has geometry without any data. It still counts as a geometry object, yet is
    // also reported as empty.
    const [wood, metal, empty] = [mesh("Wood"), mesh("Metal"), new BufferObject(new QeltBufferGeometry())];
    // The camera sits two levels down, so a search of the direct children alone would miss it.
    const rig = group("Rig", group("Arm", new Camera()));
    const scene = new TestScene(switcher("Legs", wood, metal), rig, empty);
    const ask = (test: (object: Plugin) => boolean) => [wood, metal, rig, empty].map(test);
    // "Wood" is the switcher's active child, so "Metal" is the only one of the four that doesn't
    // show.
    expect(ask((object) => scene.isLoEffectivelyVisibleInObjectswitcher(object))).toEqual([
      true,
      false,
      true,
      true,
    ]);
    expect(ask((object) => scene.isGeometryObject(object))).toEqual([true, true, false, true]);
    expect(ask((object) => scene.exporter.isEmptyBufferObject(object))).toEqual([false, false, false, true]);
    expect(ask((object) => scene.exporter.isCameraOrHasCameraInside(object))).toEqual([
      false,
      false,
      true,
      false,
    ]);
    expect([scene.getActive(), scene.isEmptyModel()]).toEqual([null, true]);
  });

  it("lists the selections that each of its parts uses", () => {
    const [seat, plane, swatches] = [
      mesh("Seat", material("Red")),
      new ClippingPlane(),
      new MaterialSwitcherData(),
    ];
    const scene = new TestScene(seat, plane);
    // All four selections hold the same single object. Their names tell apart which part of the
    // scene uses which, and the equal content matters for the lookup further down.
    const [cut, hidden, painted, reflecting] = ["Cut", "Hidden", "Painted", "Reflecting"].map(
      (name) => new PluginSelection(name, null, [seat]),
    );
    for (const selection of [cut, hidden, painted, reflecting]) scene.pluginSelections.add(selection);
    plane.settings.targetSelection = cut;
    scene.onClick("VISIBILITY_HIDE", { type: "PLUGIN_SELECTION", data: hidden });
    swatches.setReferenceObject(painted);
    const panel = new Customizer();
    panel.setChild(swatches);
    scene.uiLibrary.add(panel);
    scene.setSsrSelection(reflecting);
    // The selection is already set here, but it counts as used only once reflections are limited
    // to it, which the next step does.
    expect(scene.getAllSsrSelections()).toEqual([]);
    scene.setSsrOnlySelection(true);
    const used = [
      scene.getAllClippingPlaneSelections(),
      scene.getAllInteractionSelections(),
      scene.getAllUISelections(),
      scene.getAllSsrSelections(),
    ];
    expect(used.map(names)).toEqual([["Cut"], ["Hidden"], ["Painted"], ["Reflecting"]]);
    // Four selections match this content, and the one that was added first is returned.
    expect(scene.pluginSelections.getByPluginContent([seat])).toBe(cut);
    // The content has to match as a whole: "Seat" alone is in a selection, but no selection holds
    // both objects.
    expect(scene.pluginSelections.getByPluginContent([seat, plane])).toBeNull();
    expect(scene.getMaterialState(seat)).toMatchObject([{ active_material: "Red" }]);
  });

  it("takes the canvas for every object, and for the top-level ones as triggers", () => {
    const door = mesh("Door");
    const car = group("Car", door);
    const scene = new TestScene(car);
    // The first interaction names no trigger object, so it stands for the canvas; the second one
    // is triggered by "Door".
    scene.onClick("VISIBILITY_HIDE", { type: "SELF" });
    scene.onClick("VISIBILITY_HIDE", { type: "SELF" }, {}, plugin(door));
    const interactions = scene.interactions.getAll();
    // For the canvas, "self" means both the group and the nested door. As triggers, only the
    // top-level "Car" is listed, as the next check shows.
    expect(interactions.map((one) => scene.getInteractionActionSelfObjects(one))).toEqual([
      [car, door],
      [door],
    ]);
    expect(interactions.map((one) => names(scene.getInteractionTriggerPlugins(one)))).toEqual([
      ["Car"],
      ["Door"],
    ]);
  });

  it("collects the credits of nested objects", () => {
    const [door, credit] = [mesh("Door"), createInternalCredits("project", "author")];
    // The credit hangs on the nested door and not on the group, so collecting has to go below the
    // top level.
    door.addCredits(credit);
    expect(new TestScene(group("Car", door)).collectCredits()).toEqual([credit]);
  });

  it("exports only the animations that move nothing hidden", () => {
    const objects = [mesh("Shown"), mesh("Hidden")];
    const scene = new TestScene(...objects);
    objects[1].setVisible(false);
    for (const object of objects) {
      // Each animation is named after the one object it moves, so the exported names show which
      // object let its animation through.
      const animation = new Animation(object.getName());
      animation.setKeyframe(null, { plugin: object, path: "position_z", time: 0, value: 1 });
      scene.animations.add(animation);
    }
    expect(names(scene.exporter.getExportableAnimations())).toEqual(["Shown"]);
  });

  it("reports changes of the ground plane until the listener leaves", () => {
    const [scene, listener] = [new TestScene(), vi.fn()];
    // The first pass connects the listener and changes the width, which calls it once. The second
    // pass disconnects it before the next change, so the count stays at one.
    for (const isListening of [true, false]) {
      scene.onGroundPlaneSettingsChangeCb(listener, isListening);
      scene.getGroundPlane().settings.width += 1;
    }
    expect(listener).toHaveBeenCalledOnce();
  });
});

describe("the libraries", () => {
  it("find textures by their users, types and ids", () => {
    // The three textures are reached by different routes: "grain" through a material, "pin"
    // through a hotspot's settings and "logo" through an image in the user interface.
    const [grain, pin, logo] = ["grain", "pin", "logo"].map((name) => makeTexture(name));
    const [oak, hotspot, panel, image] = [
      makeMaterial("Oak", grain),
      new Hotspot(),
      new Customizer(),
      new ImageData(),
    ];
    hotspot.settings.textureConfig.texture = pin;
    image.settings.texture = logo;
    panel.setChild(image);
    const scene = new TestScene(mesh("Table", oak), hotspot);
    const { materials, textures, uiLibrary } = scene;
    // The empty customizer is added as well, so that `getNonEmptyCustomizers` has something to
    // leave out.
    for (const customizer of [new Customizer(), panel]) uiLibrary.add(customizer);
    expect(
      [materials.getMaterialTextures(), scene.getTexturesFromPlugins(), uiLibrary.getAllTextures()].map(
        names,
      ),
    ).toEqual([["grain"], ["pin"], ["logo"]]);
    expect([uiLibrary.getNonEmptyCustomizers(), uiLibrary.getAllSubobject()].map(names)).toEqual(
      [[panel], [image]].map(names),
    );
    expect(materials.getMaterialByDatabaseID(oak.databaseId)).toBe(oak);

    // Sorting makes the check independent of the library's order. All three textures share the
    // type of "grain", and "GIF" matches none of them.
    const getImages = () => names(textures.getTexturesByTypes(["GIF", grain.getType()])).sort();
    expect(getImages()).toEqual(["grain", "logo", "pin"]);
    // Passing the history records the removal, which lets the undo below bring the texture back.
    textures.removeById(grain.databaseId, scene.history);
    expect([getImages(), textures.isTextureCached(grain.databaseId)]).toEqual([["logo", "pin"], false]);
    scene.undo();
    // Without a type the ids of all textures are returned, three again after the undo; with "GIF"
    // there are none.
    expect([textures.getTextureIds().length, textures.getTextureIds("GIF")]).toEqual([3, []]);
  });

  it("know which event names are taken and which fonts are there", () => {
    const { qeltEventLibrary: events, fonts, soundLibrary } = new TestScene();
    const open = new QeltEvent("open");
    events.add(open);
    expect(events.getEventByName("open")).toBe(open);
    // Spaces around a taken name don't make it free. The second argument is the name that an event
    // already has, so keeping "open" is allowed, and "shut" is not taken.
    expect([
      events.isInvalidName(" open "),
      events.isInvalidName("open", "open"),
      events.isInvalidName("shut"),
    ]).toEqual([true, false, false]);
    fonts.addFont(new QeltFont("url", "Inter", "700"));
    // A font is known by family and weight together, so adding weight 700 doesn't make 300
    // available.
    expect([fonts.hasFontData("Inter", "700"), fonts.hasFontData("Inter", "300")]).toEqual([true, false]);
    expect([fonts.areGoogleFontsLoaded(), soundLibrary.isSoundCached("unknown")]).toEqual([false, false]);
  });
});
