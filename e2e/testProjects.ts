import { zipSync } from "fflate";
import { NamedBlob } from "../engine/core/files/files";
import { Vector3 } from "../engine/core/math";
import type { ActionData } from "../engine/interactions/model/additionalData";
import { Interaction } from "../engine/interactions/model/interaction";
import { InteractionAction } from "../engine/interactions/model/interactionAction";
import { InteractionTrigger } from "../engine/interactions/model/interactionTrigger";
import type { ProjectPayload } from "../engine/loading/projectPayload";
import { TestProject } from "../engine/loading/testing/testProject";
import { HDRImage } from "../engine/materials/environment/hdrImage";
import { MaterialPBR } from "../engine/materials/materialPbr";
import { PrimitiveBox } from "../engine/objects/primitives/primitiveBox";
import { BufferObject } from "../engine/scene/meshes/bufferObject";
import { LottieTexture } from "../engine/textures/animated/lottieTexture";
import { Sound } from "../engine/textures/sound";
import { SVGTexture } from "../engine/textures/svg/svgTexture";
import { QeltFont } from "../engine/ui/model/qeltFont";
import type { UserInterface } from "../engine/ui/model/userInterface";
import { ButtonData } from "../engine/ui/model/widgets/buttonData";
import { Customizer } from "../engine/ui/model/widgets/customizer";
import { EmbedData } from "../engine/ui/model/widgets/embedData";
import { ImageData } from "../engine/ui/model/widgets/imageData";
import { MaterialSwitcherData } from "../engine/ui/model/widgets/materialSwitcherData";
import { TextData } from "../engine/ui/model/widgets/textData";
import { ball } from "../sampleProjects/kit/surfaces";
import { toGeometry } from "../sampleProjects/kit/toGeometry";

/** A second of silence. */
function makeWav(): Blob {
  const header = Buffer.from("RIFF____WAVEfmt ____________________data____");
  const words = { 4: 8036, 16: 16, 20: 0x10001, 24: 8000, 28: 8000, 32: 0x80001, 40: 8000 };
  for (const [offset, word] of Object.entries(words)) header.writeUInt32LE(word, Number(offset));
  return new Blob([header, new Uint8Array(8000).fill(128)]);
}

/** A box under an even sky, with a panel to put widgets on. It needs no network. */
export class BoxProject extends TestProject {
  readonly box = this.add(new PrimitiveBox(), "Box");
  readonly panel = new Customizer();

  constructor() {
    super();
    this.camera.setView(new Vector3(250, -400, 250), new Vector3(0, 0, 50), new Vector3(0, 0, 1));
    const sky = Buffer.from(
      `#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 2 +X 4\n${"\x80".repeat(32)}`,
      "latin1",
    );
    const { hdrOptions } = this.library.rendererSettings.background;
    hdrOptions.hdrImage = new HDRImage(new Blob([zipSync({ "sky.hdr": sky }) as BlobPart]), "sky");
    hdrOptions.intensity = 0.5;
  }

  addWidget<Kind extends UserInterface>(widget: Kind, settings: Partial<Kind["settings"]> = {}): Kind {
    if (this.panel.children.length === 0) this.library.uiLibrary.add(this.panel);
    Object.assign(widget.settings, settings);
    this.library.uiLibrary.add(widget, null, true, null, this.panel);
    return widget;
  }

  /** A button for each link, by its label. */
  withLinks(links: Readonly<Record<string, string>>): this {
    for (const [label, link] of Object.entries(links)) {
      const data = this.addWidget(new ButtonData(), { expressionInput: label });
      this.on(new InteractionTrigger("ON_CLICK", { type: "UI", data }), new InteractionAction("OPEN_LINK"), {
        link,
      });
    }
    return this;
  }

  withLinkOnLoad(link: string): this {
    this.on(new InteractionTrigger("ON_LOAD"), new InteractionAction("OPEN_LINK"), { link });
    return this;
  }

  /** A button that copies the project's own link. */
  withShareButton(): this {
    const data = this.addWidget(new ButtonData(), { expressionInput: "Share" });
    const trigger = new InteractionTrigger("ON_CLICK", { type: "UI", data });
    this.on(trigger, new InteractionAction("COPY_LINK"), { currentProject: true });
    return this;
  }

  withEndlessSound(): this {
    const data = new Sound("Hum", makeWav());
    this.library.soundLibrary.add(data);
    const action = new InteractionAction("SOUND_PLAY", { type: "SOUND", data });
    this.on(new InteractionTrigger("ON_LOAD"), action, { repeat: true });
    return this;
  }

  private on(trigger: InteractionTrigger, action: InteractionAction, data: ActionData): void {
    action.additionalData = { ...action.additionalData, ...data };
    this.library.interactions.add(new Interaction("Reaction", { triggers: [trigger], actions: [action] }));
  }
}

export const without = (category: string) => (payload: ProjectPayload) => {
  payload.nodes = payload.nodes.filter((node) => node.category !== category);
};

const garble = (category: string) => (payload: ProjectPayload) => {
  const names = payload.nodes.flatMap((node) => (node.category === category ? node.binaryDependencies : []));
  payload.binaries = payload.binaries.map((binary) =>
    names.includes(binary.name) ? new NamedBlob(new Blob(["garbage"]), binary.name) : binary,
  );
};

const DAMAGES = {
  "Lost material": without("material"),
  "Garbled mesh": garble("model"),
  "Garbled texture": garble("texture"),
  "Garbled environment": garble("environment"),
  Undamaged: undefined,
};

/** Archives of a box, a stored mesh and a texture, by the name of their damage. */
export async function packDamagedProjects(): Promise<[name: string, archive: Uint8Array][]> {
  const archives: [string, Uint8Array][] = [];
  for (const [name, damage] of Object.entries(DAMAGES)) {
    const project = new BoxProject();
    project.add(new BufferObject(toGeometry(ball(20, 4))), "Ball");
    const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4"/>';
    project.addWidget(new ImageData(), { texture: new SVGTexture(new Blob([svg]), "Blank") });
    archives.push([name, await project.pack(damage)]);
  }
  return archives;
}

const SCRIPT = "top.breach=1;top.desktopApi.system.openExternal('https://breach.test/')";
const MARKUP = `<img src=x onerror="${SCRIPT}"><script>${SCRIPT}</script>`;

export const HOSTILE_LINKS = {
  Script: `javascript:${SCRIPT}`,
  File: "file:///etc/passwd",
  Deep: "orbiden-manager://auth/callback?code=x",
};

/** A project that tries to run script through everything that it may contain. */
export function packHostileProject(): Promise<Uint8Array> {
  const project = new BoxProject().withLinks(HOSTILE_LINKS);
  const { library, box, panel } = project;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40" onload="${SCRIPT}"><script>${SCRIPT}</script><foreignObject width="9" height="9"><img xmlns="http://www.w3.org/1999/xhtml" src="x" onerror="${SCRIPT}"/></foreignObject><rect width="40" height="40" fill="teal"/></svg>`;
  const layer = {
    ty: 1,
    sc: "#f00",
    sw: 9,
    sh: 9,
    ip: 0,
    op: 9,
    st: 0,
    ks: { o: { a: 0, k: 100, x: SCRIPT } },
  };
  const fonts = {
    list: [{ fName: "x", fFamily: MARKUP, origin: 2, fPath: `data:text/javascript,${SCRIPT}` }],
  };
  const lottie = JSON.stringify({ v: "5.7.0", fr: 9, ip: 0, op: 9, w: 9, h: 9, fonts, layers: [layer] });
  const textures = [new SVGTexture(new Blob([svg]), MARKUP), new LottieTexture(new Blob([lottie]), "Lottie")];
  for (const texture of textures) {
    const material = new MaterialPBR();
    material.setName(MARKUP);
    material.colorConfig.texture = texture;
    library.materials.add(material, null, true);
    box.addMaterialToList(null, material, true);
    project.addWidget(new ImageData(), { texture, heightType: "FIXED", height: 20 });
  }
  box.setName(MARKUP);
  panel.settings.customCss = `</style>${MARKUP}<style> :host, * { z-index: 2147483647 }`;
  project.addWidget(new MaterialSwitcherData(), { displayName: true }).setReferenceObject(box);
  project.addWidget(new TextData(), {
    expressionInput: MARKUP,
    font: new QeltFont(new Blob(["glyphs"]), `"}</style>${MARKUP}`, "bold"),
  });
  project.addWidget(new EmbedData(), { url: HOSTILE_LINKS.Script, height: 10 });
  project.addWidget(new EmbedData(), { type: "code", url: "code", height: 10 });
  const code = `${MARKUP}<iframe srcdoc="<script>${SCRIPT}</script>"></iframe><embed src="data:image/svg+xml,${encodeURIComponent(svg)}">`;
  // The model would clean the code, so it goes straight into the stored node.
  return project.pack((payload: ProjectPayload) => {
    payload.nodes = JSON.parse(JSON.stringify(payload.nodes), (_, value) =>
      value?.url === "code" ? { ...value, code } : value,
    );
  });
}
