export interface EngineConfiguration {
  /** The platform's origin; empty for the page's own. */
  readonly origin: string;
  /** The base URL of every file that the engine loads when it is needed. */
  readonly assetsPath: string;
}

/** The settings store of the engine's host, read with the keys of `userSettingsKeys`. */
export interface UserSettings {
  getItem(key: string): unknown;
}

/**
 * The configuration that every part of the engine reads. The newest context counts for the whole page: its viewers run one
 * engine, whose files are the same from wherever they load. Only the origin differs, so viewers keep their own.
 */
export class AppContext {
  private static instance: AppContext | null = null;
  private readonly pixelRatio: number | undefined;
  private readonly userSettings: UserSettings | undefined;

  /** Omitted values are inherited from the previous context. */
  constructor(
    private readonly conf: EngineConfiguration,
    pixelRatio?: number,
    userSettings?: UserSettings,
  ) {
    this.pixelRatio = pixelRatio ?? AppContext.instance?.pixelRatio;
    this.userSettings = userSettings ?? AppContext.instance?.userSettings;
    AppContext.setInstance(this);
  }

  static get conf(): EngineConfiguration {
    return AppContext.current.conf;
  }

  static get pixelRatio(): number | undefined {
    return AppContext.current.pixelRatio;
  }

  static get userSettings(): UserSettings | undefined {
    return AppContext.current.userSettings;
  }

  static setInstance(instance: AppContext): void {
    AppContext.instance = instance;
  }

  private static get current(): AppContext {
    if (AppContext.instance === null) throw new Error("The engine has no configuration yet");
    return AppContext.instance;
  }
}
