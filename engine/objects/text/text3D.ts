/*
 * Places extruded lettering in a scene as a mesh object whose letters are built asynchronously.
 * Changes to the settings or the UV projection cause a rebuild, while a new font first gets a
 * fresh letter builder. This work is reported to one promise chain, which waitTillReady follows to
 * its end. Measuring, baking and drawing read the placements that the current builder holds at
 * that moment, so a text whose font is still loading simply has no letters.
 */
import type { SceneBudget } from "../../core/limits/sceneBudget";
import { type Box3, Matrix4, Vector3 } from "../../core/math";
import { GeometryBake, groupGeometryBake } from "../../core/model/geometryBake";
import { sceneObjects } from "../../core/model/sceneObjects";
import { storeFields } from "../../core/settings/fields";
import { Signal } from "../../core/signal";
import type { Expression } from "../../expressions/expression";
import { MeshObject } from "../../scene/meshes/meshObject";
import type { PluginError } from "../../scene/plugin/plugin";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import { readLocalMatrix } from "../../scene/plugin/pluginMatrices";
import { hasReflections } from "../../scene/reflections";
import type { ReflectionSelection, RenderCollector } from "../../scene/sceneServices";
import { claimCopiedFaces } from "../../scene/uvProjection/uv0Projection";
import type { QeltFont } from "../../ui/model/qeltFont";
import { beginObjectTask, reuseMatrix } from "../objectTasks";
import { countFaces, MAX_LETTERS, Text3DObject } from "./text3DObject";
import { Text3DSettings, type Text3DSettingsChange, Text3DSettingsChangeType } from "./text3DSettings";

/** Of the letters that are copied for a UV projection. So many take a few seconds. */
const MAX_COPIED_FACES = 1_500_000;
/**
 * Scratch matrices shared by all texts and overwritten with each use, so nothing may keep a
 * reference to them.
 */
const world = new Matrix4();
const product = new Matrix4();

/** Extruded lettering, with one mesh per letter. The text may contain formulas. */
export class Text3D extends MeshObject<Text3DSettings> {
  override type: string = sceneObjects.TEXT3D;
  override readonly sigError = new Signal<PluginError>();
  override smoothThreshold = 40;
  /** Replaced with the font. */
  private textObject = new Text3DObject();
  /** All loads and rebuilds so far. It never rejects. */
  private pending: Promise<unknown> = Promise.resolve();
  /**
   * One slot per letter, by its index in the placements, handed back to reuseMatrix on the next
   * collection. After a text gets shorter, the slots past its end are not read.
   */
  private readonly drawnMatrices: Matrix4[] = [];
  private letterBudget: SceneBudget | null = null;

  constructor(
    settings = new Text3DSettings(),
    text?: string,
    id?: string | null,
    instanceId?: string | null,
  ) {
    // Has an effect even without a text: the getter strips backticks and the setter adds them, so
    // a plain input such as Example is stored as a template literal.
    settings.expressionInput = text ?? settings.expressionInput;
    super("3D Text", settings, id, instanceId);
    this.loadFont();
  }

  /** The clone shares the settings. */
  clone(): Text3D {
    const clone = new Text3D(this.settings);
    clone.copy(this);
    return clone;
  }

  override copy(other: Text3D): void {
    super.copy(other);
    this.setSmoothThreshold(other.smoothThreshold);
    this.setSettings(other.getSettings());
  }

  override getFont(): QeltFont | null {
    return this.settings.font;
  }

  override getExpressions(): Expression[] {
    return [...super.getExpressions(), this.settings.expression];
  }

  // Building the letters

  override onSettingsNewInstance({ expression }: Text3DSettings): void {
    expression.context.self = this;
    if (this.textObject) this.loadFont(); // not yet there while the base class is constructed
  }

  override onSettingsChange({ type, isCopy }: Text3DSettingsChange): void {
    // The copied value was computed for the other owner, so the formula has to run with this
    // object as self before the letters are laid out.
    if (isCopy) this.settings.expression.interpret();
    if (type === Text3DSettingsChangeType.FONT) this.loadFont();
    else this.track(this.rebuild());
  }

  override onUpdateUVProjection(): void {
    // With a projection the letters get meshes of their own, without one they share those of the
    // cache, so the placements have to be made anew.
    this.track(this.rebuild());
  }

  /** The letters go at once, and return when the font has been parsed. */
  loadFont(): void {
    const textObject = new Text3DObject(this.smoothThreshold, (placements) =>
      this.applyUVProjection(placements),
    );
    this.textObject = textObject;
    // An unreadable font only leads to the warning below. An error from the rebuild inside the
    // first handler bypasses that warning and reaches track, which emits it on sigError.
    const loading = this.settings.font?.getPromiseFont().then(
      async (font) => {
        // Of two fonts set in quick succession, the first may be parsed last. Its builder is no
        // longer the current one, so its result is dropped.
        if (textObject !== this.textObject) return;
        textObject.setFont(font);
        await this.rebuild();
        this.emitChange(PluginChangeType.DEFAULT);
      },
      (error) => console.warn(`The font of "${this.name}" can't be read:`, error),
    );
    if (loading) this.track(loading);
  }

  override async waitTillReady(): Promise<void> {
    // Work tracked during the await replaces pending, so the loop goes round until the promise it
    // has awaited is still the latest.
    for (let awaited: unknown; awaited !== this.pending; await awaited) awaited = this.pending;
  }

  /** Shares the letters of a scene from now on. */
  joinBudget(letters: SceneBudget): void {
    this.letterBudget = letters;
    letters.hold(this, 0);
    const built = this.textObject.getGeometries();
    const faces = this.hasAnyUVProjection() ? countFaces(built) : 0;
    // Letters already built are kept if the budget grants them all. With 500 built and 300
    // granted, the rebuild claims again and lays out fewer. The faces are then not claimed here,
    // since the rebuild does that itself.
    if (
      letters.claim(this, built.length) < built.length ||
      (faces > 0 && claimCopiedFaces(this, faces) < faces)
    )
      this.track(this.rebuild());
  }

  setSmoothThreshold(degrees: number): void {
    const isNew = degrees !== this.smoothThreshold;
    this.smoothThreshold = degrees;
    // The builder recomputes the normals of its cached letters in place, so no rebuild is needed.
    this.textObject.setSmoothThreshold(degrees);
    if (isNew) this.emitChange(PluginChangeType.DEFAULT);
  }

  private async rebuild(): Promise<void> {
    // Counts UTF-16 units, so line breaks use up the limit too, although they get no mesh. A text
    // of 25,000 units asks for 10,000.
    const letters = Math.min(this.settings.text.length, MAX_LETTERS);
    // Passed on as a function because the number of faces is known only after the layout. For
    // 2,000,000 faces it asks for 1,500,000.
    const claimFaces = (count: number) => claimCopiedFaces(this, Math.min(count, MAX_COPIED_FACES));
    const request = {
      baseId: this.databaseId,
      maxLetters: this.letterBudget?.claim(this, letters) ?? letters,
      claimFaces: this.hasAnyUVProjection() ? claimFaces : null,
    };
    // False means that there is no font yet or that a later run took over. The placements are then
    // unchanged, and no change is announced.
    if (await this.textObject.recreateGeometries(this.settings, request)) {
      this.emitChange(PluginChangeType.APPEARANCE);
    }
  }

  /**
   * Takes work that is already running: the chain orders only the waiting, not the work. Errors
   * become signals before the work joins it, so one failed rebuild doesn't break the wait for
   * later ones.
   */
  private track(work: Promise<void>): void {
    const reported = work.catch((error) => {
      this.sigError.emit({
        self: this,
        text: `The letters of "${this.name}" can't be built. The font may be damaged.`,
        error,
      });
    });
    this.pending = this.pending.then(() => reported);
  }

  // The pivot of a text stays where its alignment puts it

  override getDefaultPivotPosition(): Vector3 {
    return new Vector3();
  }

  override canResetPivot(): boolean {
    return false;
  }

  override bakePosition(): void {}

  override bakeOrientation(): void {}

  override applyMatrixOnSubObjects(matrix: Matrix4): void {
    // Needed in both places: the settings carry the matrix into later rebuilds, and the letters
    // already placed move without one.
    const { object } = this.settings;
    storeFields(object, { matrix: object.matrix.premultiply(matrix) });
    for (const { m } of this.textObject.getGeometries()) m.premultiply(matrix);
  }

  // Measuring, baking and drawing

  getBBox(box: Box3, matrix = new Matrix4()): Box3 {
    // Without letters the box is returned as it was passed in.
    for (const { g, m } of this.textObject.getGeometries())
      g.getBoundaryBox(box, product.multiplyMatrices(matrix, m));
    return box;
  }

  override isBakable(): boolean {
    return true;
  }

  override createBakedGeometries({ enforceClone }: BakeSettings): GeometryBake[] {
    // Equal letters may share a mesh, which is cloned only on request. The matrix is cloned in any
    // case, because applyMatrixOnSubObjects changes it in place.
    const letters = this.textObject
      .getGeometries()
      .map(
        ({ g, m, letter, id }) =>
          new GeometryBake(this, `${this.name} - ${letter}`, enforceClone ? g.clone() : g, id, m.clone()),
      );
    return groupGeometryBake(letters, this);
  }

  override collectGeometryInstanceIds(ids: Set<string>): void {
    if (!this.isEffectivelyVisible()) return;
    // Has to be joined as in collectRenderTasks, so that both give a letter the same id.
    for (const { id } of this.textObject.getGeometries()) ids.add(this.databaseId + id);
  }

  override collectRenderTasks(
    scene: RenderCollector,
    parentTransformation: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    if (!this.isEffectivelyVisible()) return;
    const { drawnMatrices } = this;
    const placements = this.textObject.getGeometries();
    world.multiplyMatrices(parentTransformation, readLocalMatrix(this));
    for (let i = 0; i < placements.length; i++) {
      const { g, m, id } = placements[i];
      // The letter's placement applies first, then the object's matrix, then the parent's. Each
      // letter needs its own slot, as product is overwritten by the next one.
      drawnMatrices[i] = reuseMatrix(drawnMatrices[i], product.multiplyMatrices(world, m));
      const task = beginObjectTask(this, scene.options, drawnMatrices[i], g);
      task.geometryInstanceId = this.databaseId + id;
      task.ssr = hasReflections(this, ssr);
      scene.addMeshTask(task);
    }
  }
}
