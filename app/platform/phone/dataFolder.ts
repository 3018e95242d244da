import { toBase64 } from "../../../shared/base64";
import { oneAtATime } from "../../lib/oneAtATime";
import type { DirectoryEntry, FileLocation, PhoneShell } from "./phoneShell";

/** The most that Android accepts in one call. */
const CHUNK = 1048576;

const locate = (path: string): FileLocation =>
  path.startsWith("file://") ? { path } : { path, directory: "DATA" };

/** The app's own folder on the phone. Paths are relative to it. */
export class DataFolder {
  private readonly inTurn = oneAtATime();

  constructor(private readonly shell: PhoneShell) {}

  async exists(path: string): Promise<boolean> {
    try {
      await this.files.stat(locate(path));
      return true;
    } catch {
      return false;
    }
  }

  /** A failure here surfaces with the first write to the folder. */
  async makeFolder(path: string): Promise<void> {
    if (await this.exists(path)) return;
    await this.files.mkdir({ path, directory: "DATA", recursive: true }).catch(() => {});
  }

  /** The files of a folder; empty if it can't be listed. */
  async listFiles(path: string): Promise<string[]> {
    const isFile = ({ type }: DirectoryEntry) => type !== "directory";
    try {
      return (await this.files.readdir(locate(path))).files.filter(isFile).map(({ name }) => name);
    } catch {
      return [];
    }
  }

  async readBase64(path: string): Promise<unknown> {
    return (await this.files.readFile(locate(path))).data;
  }

  /** Writes a file atomically. */
  write(path: string, bytes: Uint8Array): Promise<void> {
    return this.inTurn(() => this.writeWhole(path, bytes)); // chunks of two writes must not interleave
  }

  private async writeWhole(path: string, bytes: Uint8Array): Promise<void> {
    const part = `${path}.part`;
    const first = this.shell.getPlatform() === "android" ? CHUNK : bytes.length;
    try {
      await this.files.writeFile({ ...locate(part), data: toBase64(bytes.subarray(0, first)) });
      for (let start = first; start < bytes.length; start += CHUNK) {
        await this.files.appendFile({
          ...locate(part),
          data: toBase64(bytes.subarray(start, start + CHUNK)),
        });
      }
      await this.files.rename({ from: part, to: path, directory: "DATA", toDirectory: "DATA" });
    } catch (error) {
      await this.delete(part);
      throw error;
    }
  }

  /** Ignores failures. */
  async delete(path: string): Promise<void> {
    await this.files.deleteFile(locate(path)).catch(() => {});
  }

  /** The URL from which the viewer reads a file. */
  async viewerUrl(path: string): Promise<string> {
    const uri = path.startsWith("file://") ? path : (await this.files.getUri(locate(path))).uri;
    return this.shell.convertFileSrc(uri);
  }

  private get files() {
    return this.shell.Plugins.Filesystem;
  }
}
