/*
 * Wires the staff menu to the AR interface, the gizmo and the project download. The menu emits
 * named actions and the handlers registered here carry them out, so the menu needs no access to
 * those services. AR actions arrive nested: one outer action carries an inner name and its data,
 * and the name is looked up in a table. Gizmo actions are registered from the same entry list that
 * the menu builds its controls from, which keeps the names equal on both sides.
 */
import { downloadBlob } from "../../../core/files/download";
import { type Language, toIsoLanguageCode } from "../../../core/messages/languages";
import type { ProjectInfo } from "../../../core/settings/projectInfo";
import type { GizmoController } from "../../../gizmos/gizmoController";
import { packProjectArchive } from "../../../loading/archive/packProjectArchive";
import type { ProjectSaver } from "../../../loading/projectSaver";
import { ChangesTracker } from "../../../loading/tracking/changesTracker";
import { FileStatisticsTracker } from "../../../serialization/data/fileStatisticsTracker";
import { EditorControls } from "../../../viewer/controls/editorControls";
import type { ComponentState } from "../../framework/component";
import type { ArButtonLook } from "../ar/arButton";
import type { ZintaraUi } from "../zintaraUi";
import { DebugMenu } from "./debugMenu";
import { GIZMO_ENTRIES } from "./gizmoEntries";

export interface DebugServices {
  readonly saver: ProjectSaver;
  readonly projectInfo: ProjectInfo;
  readonly ownerId: string;
  /**
   * Optional: without it, gizmo changes are logged but applied to nothing.
   */
  readonly gizmoController?: GizmoController;
}

/** Builds the menu and connects its controls to what they control. */
export function createDebugMenu(ui: ZintaraUi, services: DebugServices): DebugMenu {
  const menu = new DebugMenu();
  // Looks the AR button up at the time of each change and sends it just the property that changed.
  const updateButton = (look: ArButtonLook) => ui.arUI.getArButton().updateArButton(look);
  // The parameter type "never" lets handlers with different data types share one table; the caller
  // casts to match. A name without an entry is ignored.
  const arActions: Partial<Record<string, (data: never) => unknown>> = {
    position: (alignment: string) => updateButton({ alignment }),
    padding: (padding: number) => updateButton({ padding }),
    customImage: (customImage: string) => updateButton({ customImage }),
    // Browsers leave out the clipboard in insecure contexts, and then the whole chain is skipped.
    // A refused write is ignored.
    copyArLink: () => navigator.clipboard?.writeText(ui.arUI.getQrPopup().getQrUrl()).catch(() => {}),
    language(language: Language) {
      ui.arTranslator.setLanguage(language);
      const link = menu.getLink();
      // The translator has switched by now; without a link there is no AR link to rebuild in the
      // new language.
      if (!link) return;
      ui.updateArByLink({ ...link, ar: { ...link.ar, language: toIsoLanguageCode(language) } });
    },
  };
  menu.connectTo<ComponentState>(
    ({ action, data }) => arActions[action]?.(data as never),
    "arDebugmenuState",
  );
  menu.connectTo(() => downloadProject(services), "downloadQelt3");
  for (const { action, apply, describe } of GIZMO_ENTRIES) {
    menu.connectTo<boolean | number>((value) => {
      if (services.gizmoController) apply(services.gizmoController, value);
      console.info(describe(value));
    }, action);
  }
  return menu;
}

async function downloadProject({ saver, projectInfo, ownerId }: DebugServices): Promise<void> {
  // The saved project gets the camera of fresh editor controls, as default and as attached camera,
  // and not the view currently on screen.
  const camera = new EditorControls().getCamera();
  const payload = await saver.getNodesToSave({
    tracker: new FileStatisticsTracker(),
    saveSpec: new ChangesTracker(), // a new one counts every node as changed
    defaultCamera: camera,
    attachedCamera: camera,
    projectInfo,
    authorId: ownerId,
    skipErrors: true,
  });
  // No payload means that the saver gave up, so its reason goes into the error and no file is
  // offered.
  if (!payload) throw new Error(`The project could not be saved: ${saver.getAbortReason()}`);
  downloadBlob(await packProjectArchive(payload), `${projectInfo.getName()}.qelt3`);
}
