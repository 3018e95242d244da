/*
 * Connects one callback per kind to the signals of bound items and passes what they emit to
 * abstract methods. Binding and unbinding also report ADD and REMOVE, so a subclass sees an item's
 * whole life through one method. These changes run through the pause check in `track`, while
 * connections and texture ownership are kept up even when paused. Objects and interface elements
 * are bound as trees, parents first. Textures are bound on behalf of owners, such as materials or
 * the background, and are let go when the last owner drops them.
 */
import type { QeltEvent } from "../../core/model/qeltEvent";
import { QeltEventChangeType } from "../../core/model/qeltEvent";
import type { Signal } from "../../core/signal";
import type { DataSet } from "../../expressions/dataSet";
import { DataSetChangeType } from "../../expressions/dataSet";
import type { Variable } from "../../expressions/variable";
import { VariableChangeType } from "../../expressions/variable";
import type { Animation } from "../../interactions/animation/animation";
import { AnimationChangeType } from "../../interactions/animation/animation";
import type { Interaction } from "../../interactions/model/interaction";
import { InteractionChangeType } from "../../interactions/model/interactionTypes";
import type { TransformationState } from "../../interactions/transitions/transformationState";
import { TransformationStateChangeType } from "../../interactions/transitions/transformationState";
import type { GeometryUV1Data } from "../../library/collections/geometryUV1Data";
import { GeometryUV1DataChangeType } from "../../library/collections/geometryUV1Data";
import type { ItemOf, TrackedKind } from "../../library/itemKinds";
import type { RendererSettings } from "../../library/settings/rendererSettings";
import type { ImageBGOptions, ImageBGOptionsChange } from "../../materials/environment/imageBgOptions";
import { MaterialChangeType } from "../../materials/materialEnums";
import type { MaterialChange, MaterialInterface } from "../../materials/materialInterface";
import type { Plugin, PluginChange, PluginError } from "../../scene/plugin/plugin";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import type { PluginSelection } from "../../scene/selection/pluginSelection";
import { PluginSelectionChangeType } from "../../scene/selection/pluginSelection";
import { type QeltTexture, type TextureChange, TextureChangeType } from "../../textures/qeltTexture";
import type { UIChange, UserInterface } from "../../ui/model/userInterface";
import { UIChangeType } from "../../ui/model/vocabulary";

interface Item {
  readonly sigChange: {
    connect(callback: unknown): void;
    disconnect(callback: unknown): void;
    has(callback: unknown): boolean;
  };
}

/** What an item emits on its `sigChange`. */
export type ChangeOf<T extends { sigChange: unknown }> =
  T["sigChange"] extends Signal<infer Change> ? Change : never;

/** The bound items of one kind, which reports their changes and their coming and going. */
class Tracked<T extends Item> {
  /**
   * The enum object itself is passed as `types`, and its ADD and REMOVE give the values to report.
   * `report` has to stay the same function, since connecting, looking up and disconnecting all go
   * by it.
   */
  constructor(
    private readonly types: { readonly ADD: unknown; readonly REMOVE: unknown },
    readonly report: (change: ChangeOf<T>) => void,
  ) {}

  /**
   * The item's signal is the only record of being bound, so no list can get out of step with it.
   */
  has(item: T): boolean {
    return item.sigChange.has(this.report);
  }

  /**
   * An arrow field, so that it can be handed out as `bindAnimation` and the like without losing
   * `this`. A second call reports nothing.
   */
  readonly bind = (item: T): void => {
    if (!this.has(item)) this.add(item, undefined);
  };

  /** Takes an item that isn't bound. */
  add(item: T, data: unknown): void {
    item.sigChange.connect(this.report);
    // The change is handed straight to `report`, not emitted, so others connected to the item's
    // signal don't hear of it.
    this.report({ self: item, type: this.types.ADD, data } as ChangeOf<T>);
  }

  readonly unbind = (item: T): void => {
    if (!this.has(item)) return;
    item.sigChange.disconnect(this.report);
    this.report({ self: item, type: this.types.REMOVE, data: undefined } as ChangeOf<T>);
  };
}

interface TreeItem<T> extends Item {
  readonly parent: T | null;
  readonly children: readonly T[];
}

/** The owner key of the background image. Materials own textures under their ids, the texture library under "". */
const BACKGROUND_KEY = "background image";

/** What a scene library calls for its items. */
type Binders = {
  /**
   * The names are built from the kinds: one called `Animation` asks for `bindAnimation` and
   * `unbindAnimation`, and a class that implements this without them doesn't compile.
   */
  readonly [Kind in TrackedKind as `bind${Kind}` | `unbind${Kind}`]: (item: ItemOf<Kind>) => void;
};

/** Follows everything in a scene library, which binds it, and turns the changes into one callback for each kind. */
export abstract class LibraryChangeListener implements Binders {
  protected pausedListening = false;

  /**
   * The arrow looks `loCb` up when a change comes. Subclasses may define their callbacks as
   * fields, which don't exist yet while this constructor runs, so passing `this.loCb` itself could
   * hand over undefined.
   */
  private readonly objects = this.track<Plugin>(PluginChangeType, (change) => this.loCb(change));
  private readonly uis = this.track<UserInterface>(UIChangeType, (change) => this.uiCb(change));
  private readonly materials = this.track<MaterialInterface>(MaterialChangeType, (change) =>
    this.materialCb(change),
  );
  private readonly textures = this.track<QeltTexture>(TextureChangeType, (change) => this.textureCb(change));
  private readonly animations = this.track<Animation>(AnimationChangeType, (change) =>
    this.animationCb(change),
  );
  private readonly interactions = this.track<Interaction>(InteractionChangeType, (change) =>
    this.interactionCb(change),
  );
  private readonly selections = this.track<PluginSelection>(PluginSelectionChangeType, (change) =>
    this.pluginSelectionCb(change),
  );
  private readonly states = this.track<TransformationState>(TransformationStateChangeType, (change) =>
    this.transformationStateCb(change),
  );
  private readonly uv1Data = this.track<GeometryUV1Data>(GeometryUV1DataChangeType, (change) =>
    this.geometryUV1DataCb(change),
  );
  private readonly events = this.track<QeltEvent>(QeltEventChangeType, (change) => this.qeltEventCb(change));
  private readonly variables = this.track<Variable>(VariableChangeType, (change) => this.variableCb(change));
  private readonly dataSets = this.track<DataSet>(DataSetChangeType, (change) => this.dataSetCb(change));

  /** A texture stays bound while it has an owner. Both maps hold the same pairs. */
  private readonly ownersOfTexture = new Map<QeltTexture, Set<string>>();
  private readonly texturesOfOwner = new Map<string, Set<QeltTexture>>();

  /**
   * These must stay below the trackers, because field initializers run in order and read them at
   * once.
   */
  readonly bindAnimation = this.animations.bind;
  readonly unbindAnimation = this.animations.unbind;
  readonly bindInteraction = this.interactions.bind;
  readonly unbindInteraction = this.interactions.unbind;
  readonly bindPluginSelection = this.selections.bind;
  readonly unbindPluginSelection = this.selections.unbind;
  readonly bindTransformationState = this.states.bind;
  readonly unbindTransformationState = this.states.unbind;
  readonly bindGeometryUV1Data = this.uv1Data.bind;
  readonly unbindGeometryUV1Data = this.uv1Data.unbind;
  readonly bindQeltEvent = this.events.bind;
  readonly unbindQeltEvent = this.events.unbind;
  readonly bindVariable = this.variables.bind;
  readonly unbindVariable = this.variables.unbind;
  readonly bindDataSet = this.dataSets.bind;
  readonly unbindDataSet = this.dataSets.unbind;

  isListening(): boolean {
    return !this.pausedListening;
  }

  /** Objects are still bound while paused; what was missed is not reported afterwards. */
  pauseListening(): void {
    this.pausedListening = true;
  }

  unpauseListening(): void {
    this.pausedListening = false;
  }

  // Trees

  readonly bindLibraryObject = (root: Plugin, topLevelObjects: readonly Plugin[]): void => {
    // Errors are connected before the addition is reported, and just for objects not bound yet.
    this.bindTree(this.objects, root, topLevelObjects, (object) =>
      object.sigError?.connect(this.reportError),
    );
  };

  readonly unbindLibraryObject = (root: Plugin): void => {
    // The root stands for its tree: if it isn't bound, nothing below it is unbound either.
    if (!this.objects.has(root)) return;
    root.forEachChildAndThis((self) => {
      self.sigError?.disconnect(this.reportError);
      this.objects.unbind(self);
      // `unbind` has told only this listener. Emitting on the root's signal tells whoever else is
      // connected there which node went, and it needs its own check, since the one in `track`
      // doesn't stop it.
      if (this.isListening()) root.sigChange.emit({ self, type: PluginChangeType.REMOVE, data: undefined });
    });
  };

  readonly bindObjectMove = (object: Plugin, oldParent: Plugin | null, newParent: Plugin | null): void => {
    // A move keeps the connection, so it is reported directly with both parents. An object that
    // isn't bound just causes a warning.
    if (!this.objects.has(object)) console.warn(`object not tracked ${object.getName()}`);
    else this.objects.report({ self: object, type: PluginChangeType.MOVE, data: { oldParent, newParent } });
  };

  readonly bindUserInterface = (root: UserInterface, topLevelElements: readonly UserInterface[]): void => {
    this.bindTree(this.uis, root, topLevelElements);
  };

  readonly unbindUserInterface = (root: UserInterface): void => {
    if (!this.uis.has(root)) return;
    root.forEachChildAndThis((self) => {
      this.uis.unbind(self);
      if (this.isListening()) root.sigChange.emit({ self, type: UIChangeType.REMOVE, data: undefined });
    });
  };

  // Materials and textures

  readonly bindMaterial = (material: MaterialInterface): void => {
    if (this.materials.has(material)) return;
    this.setTexturesOf(material.databaseId, material.getTextures());
    this.materials.bind(material);
    material.sigChange.connect(this.followTextures);
  };

  readonly unbindMaterial = (material: MaterialInterface): void => {
    // There is no early return for an unbound material: its textures are released and a removal is
    // reported in either case.
    material.sigChange.disconnect(this.followTextures);
    this.setTexturesOf(material.databaseId, []);
    if (this.materials.has(material)) this.materials.unbind(material);
    else this.materials.report({ self: material, type: MaterialChangeType.REMOVE });
  };

  readonly bindTexture = (texture: QeltTexture, ownerKey = ""): void => {
    // Sets absorb a repeated owner, and a further owner finds the texture bound already, so its
    // addition is reported once.
    this.ownersOfTexture.set(texture, (this.ownersOfTexture.get(texture) ?? new Set<string>()).add(ownerKey));
    this.texturesOfOwner.set(
      ownerKey,
      (this.texturesOfOwner.get(ownerKey) ?? new Set<QeltTexture>()).add(texture),
    );
    this.textures.bind(texture);
  };

  readonly unbindTexture = (texture: QeltTexture): void => {
    // Cuts the texture from all its owners at once, however many remain, and clears both maps
    // before the removal is reported.
    for (const owner of this.ownersOfTexture.get(texture) ?? [])
      this.texturesOfOwner.get(owner)?.delete(texture);
    this.ownersOfTexture.delete(texture);
    this.textures.unbind(texture);
  };

  readonly bindRendererSettings = ({ background: { imageOptions } }: RendererSettings): void => {
    // Disconnecting first makes a repeated call replace the connection instead of adding another.
    imageOptions.sigChange.disconnect(this.followBackground);
    imageOptions.sigChange.connect(this.followBackground);
    this.bindBackgroundImage(imageOptions);
  };

  // What subclasses react to

  protected abstract loCb(change: PluginChange): void;
  protected abstract uiCb(change: UIChange): void;
  protected abstract materialCb(change: MaterialChange): void;
  protected abstract textureCb(change: TextureChange): void;
  protected abstract animationCb(change: ChangeOf<Animation>): void;
  protected abstract interactionCb(change: ChangeOf<Interaction>): void;
  protected abstract pluginSelectionCb(change: ChangeOf<PluginSelection>): void;
  protected abstract transformationStateCb(change: ChangeOf<TransformationState>): void;
  protected abstract geometryUV1DataCb(change: ChangeOf<GeometryUV1Data>): void;
  protected abstract qeltEventCb(change: ChangeOf<QeltEvent>): void;
  protected abstract variableCb(change: ChangeOf<Variable>): void;
  protected abstract dataSetCb(change: ChangeOf<DataSet>): void;

  protected loErrorCb({ self }: PluginError): void {
    console.error(`An error occurred while updating object ${self.getName()}`);
  }

  private readonly reportError = (error: PluginError): void => {
    if (this.isListening()) this.loErrorCb(error);
  };

  private readonly followTextures = ({ self, type }: MaterialChange): void => {
    // Runs while paused too, so ownership stays right even though the additions and removals it
    // causes go unreported.
    if (type === MaterialChangeType.TEXTURE) this.setTexturesOf(self.databaseId, self.getTextures());
  };

  private readonly followBackground = ({ s: options, image }: ImageBGOptionsChange): void => {
    // The change's `image` is just the trigger; the texture is read from the options, and a
    // missing one releases the former background.
    if (image) this.bindBackgroundImage(options);
  };

  private bindBackgroundImage({ image }: ImageBGOptions): void {
    this.setTexturesOf(BACKGROUND_KEY, image ? [image] : []);
  }

  private track<T extends Item>(
    types: { readonly ADD: unknown; readonly REMOVE: unknown },
    callback: (change: ChangeOf<T>) => void,
  ): Tracked<T> {
    return new Tracked<T>(types, (change) => {
      if (this.isListening()) callback(change);
    });
  }

  private bindTree<T extends TreeItem<T>>(
    tracked: Tracked<T>,
    root: T,
    topLevel: readonly T[],
    connect?: (item: T) => void,
  ): void {
    // Visits a parent before its children. A bound item is passed over but its children are still
    // visited, so binding a known root again picks up what was added below it.
    const bind = (item: T, next: T | undefined) => {
      if (!tracked.has(item)) {
        connect?.(item);
        tracked.add(item, { insertUnder: item.parent, insertBefore: next ?? null });
      }
      const { children } = item;
      // Past the last child the index gives undefined, which is reported as null. For new children
      // a and b, a is inserted before b, and b before null.
      for (let i = 0; i < children.length; i++) bind(children[i], children[i + 1]);
    };
    const siblings = root.parent?.children ?? topLevel;
    const index = tracked.has(root) ? -1 : siblings.lastIndexOf(root); // new items are mostly appended
    // A root at index 2 of three siblings gives `siblings[3]`, which is undefined. The test for a
    // negative index keeps -1 from becoming 0 and naming the first sibling.
    bind(root, index < 0 ? undefined : siblings[index + 1]);
  }

  /** Makes these the owner's textures, and unbinds those that lose their last owner. */
  private setTexturesOf(ownerKey: string, textures: readonly QeltTexture[]): void {
    // Taken before the entry is deleted, so that `bindTexture` starts a new set and this one still
    // holds the former textures.
    const former = this.texturesOfOwner.get(ownerKey) ?? [];
    this.texturesOfOwner.delete(ownerKey);
    // With former textures a and b and new ones b and c, c gains an owner, b stays bound
    // throughout, and a is unbound unless another owner holds it. The `includes` test keeps b from
    // losing this owner.
    for (const texture of textures) this.bindTexture(texture, ownerKey);
    for (const texture of former) {
      if (textures.includes(texture)) continue;
      const owners = this.ownersOfTexture.get(texture);
      owners?.delete(ownerKey);
      if (!owners?.size) this.unbindTexture(texture);
    }
  }
}
