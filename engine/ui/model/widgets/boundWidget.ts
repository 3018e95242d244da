import type { LibraryObject } from "../../../core/model/libraryObject";
import { UserInterface } from "../userInterface";
import type { WidgetSettings } from "../widgetSettings";

/** A widget that shows and changes a variable of the scene, and passes on its changes as changes of the settings. */
export abstract class BoundWidget<Settings extends WidgetSettings> extends UserInterface<Settings> {
  constructor(settings: Settings, name: string, databaseId?: string | null) {
    super(databaseId, name, settings);
  }

  override canHaveReferenceObject(): boolean {
    return true;
  }

  override atomicSetReferenceObject(object: LibraryObject | null): boolean {
    const former = this.getReferenceObject();
    if (!super.atomicSetReferenceObject(object)) return false;
    former?.sigChange.disconnect(this.onRefChange, this);
    object?.sigChange.connect(this.onRefChange, this);
    return true;
  }

  private onRefChange(): void {
    this.settings.sigChange.emit(this.settings);
  }
}
