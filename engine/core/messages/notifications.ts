/*
 * Holds the wording of the engine's messages in one tree, grouped by the area they come from, and
 * builds the variable ones from their arguments. Names, errors and other strings from outside pass
 * through `html`, which escapes them, while fixed wording and counts are joined as they are. The
 * result is a plain string of markup, so a finished piece must not go through `html` again, or its
 * tags would show as text. The small helpers before the tree join lines, add an optional reason
 * and phrase counts.
 */
import { PLATFORM_DOMAIN } from "../../../shared/platformDomain";
import { html } from "../page/html";

/**
 * Built from the shared domain, so the link follows when the domain changes.
 */
const UNWRAPPING_HELP = `https://help.${PLATFORM_DOMAIN}/unwrapping#7b718e33451a4521b1a696ebd006461a`;

/** Features that an importer found in a file and can't import. */
export interface UnsupportedContent {
  /**
   * Either of these flags makes the animation warning say "skeletal"; only this one changes the
   * message for an empty scene. A missing flag counts as false.
   */
  readonly bones?: boolean;
  readonly skins?: boolean;
  /** The names of the nodes that lost animations. */
  readonly targets: ReadonlySet<string>;
}

/**
 * The line feed and the spaces are only whitespace in markup. A text that has to end its line on
 * screen brings its own `<br />`. An empty text still adds the separator.
 */
const lines = (...texts: readonly string[]) => texts.join("\n  ");

/** A sentence with the reason of a failure, when it is known. */
const withError = (sentence: string, errorMessage?: string) =>
  lines(sentence, errorMessage ? html`<br />Error: ${errorMessage}` : "");

/**
 * Completes the phrase "which was" or "which were" with the consequence, which brings its own full
 * stop: 2, "normal" and "replaced with zero vector." give "2 invalid normals which were replaced
 * with zero vector." The item is put in without escaping, so it has to be fixed wording.
 */
function invalidItems(count: number, item: string, consequence: string): string {
  // An empty string lets the caller join the results without checking the counts.
  if (count === 0) return "";
  // The plural only adds an "s", so the item must be a noun that allows it.
  const [items, were] = count > 1 ? [`${item}s`, "were"] : [item, "was"];
  return `</br>- ${count} invalid ${items} which ${were} ${consequence}`;
}

/** Every message that the engine shows in notifications, warnings and error popups. They are markup. */
export const notifications = {
  DATA: {
    MODEL: {
      NOT_FOUND: { title: () => "Project not found" },
      LOAD: { title: () => "Project failed to load" },
      LOAD_DESERIALIZATION_ERROR: {
        title: () => "Inconsistencies detected! Project cannot be saved until you resolve the following:",
      },
      DUPLICATE: { title: () => "Project duplicate failed" },
      DELETE: { title: () => "Project delete failed" },
      SAVE_NETWORK_TIMEOUT: { title: () => "Timeout during save. Please try saving again." },
      SAVE_NETWORK_FATAL_ERROR: {
        title: () => "Project cannot be saved. Error report sent to developers.",
      },
      SAVE_SERIALIZATION_ERROR: {
        title: () => "Project cannot be saved until you resolve the following inconsistencies: ",
      },
      SAVE_MISSING_BINARIES: {
        title: () => "Project cannot be saved",
        // The title is the same as for the other uploads that failed, so this text has to tell the
        // user which case it is and what to do.
        text: () =>
          "Some project files could not be uploaded to storage. Re-import or replace the affected models and textures, then save again. If this keeps happening, contact support.",
      },
      SAVE_BINARY_UPLOAD_NETWORK: {
        title: () => "Project cannot be saved",
        text: () =>
          "We tried several times to upload your files but could not reach storage. This looks like a connection problem - check your internet connection and save again.",
      },
      SAVE_BINARY_UPLOAD_RECOVERY: {
        title: () => "Project cannot be saved",
        // This message is split into separate functions for its paragraphs, buttons and asset
        // line, where most others have a single text.
        intro: () => "We could not upload this new asset to storage after several tries.",
        removePrompt: () =>
          "Remove the asset below so the rest of the project can save. You can upload or paste it again afterward.",
        developersNotified: () => "Our team has been notified and will investigate.",
        primaryButton: () => "Remove asset and save",
        secondaryButton: () => "Cancel",
        // Name and detail are escaped separately and the break between them belongs to the
        // template, so it stays markup. An empty detail is treated like a missing one.
        assetLine: (name: string, detail?: string) =>
          detail ? html`${name}` + html`<br />${detail}` : html`${name}`,
        // The names are joined first and escaped together, which works because the separator ", "
        // has nothing to escape. `more` is the count of names that aren't listed; at 0 the ending
        // is left out.
        multipleAssetsLine: (names: readonly string[], more: number) =>
          html`${names.join(", ")}` + (more > 0 ? `, and ${more} more` : ""),
      },
      SAVE_UNKNOWN_ERROR: { title: () => "Project cannot be saved" },
      SAVE_SUCCESS: {
        title: () => "Project successfully saved",
        SUBSET: { text: () => "New project was created from selection" },
      },
    },
    EMBED: {
      CODE: {
        title: () => "Purified code input",
        text: () => "Some elements you were trying to use are not allowed.",
      },
      DELETE: { title: () => "Embed delete failed" },
      SAVE: {
        title: () => "Embed save failed",
        // The reason is optional: without it only the sentence remains, with whitespace after it.
        text: (errorMessage?: string) => withError("Embed will not continue.", errorMessage),
      },
      REF: {
        // Stands for the whole group: the entries below have a text but no title of their own.
        title: () => "Embed reference save failed",
        SAVE: {
          text: (errorMessage?: string) =>
            withError("Couldn't save the Embed into the project.", errorMessage),
        },
        DELETE: {
          text: (errorMessage?: string) =>
            withError("Couldn't delete the AR references from the project.", errorMessage),
        },
        USDZ: {
          text: (errorMessage?: string) =>
            withError("Couldn't save the USDZ url into the project.", errorMessage),
        },
        GLB: {
          text: (errorMessage?: string) =>
            withError("Couldn't save the GLB url into the project.", errorMessage),
        },
      },
    },
    OPTIONS: {
      AR: { title: () => "AR Failed to initialize" },
      WAIT: { title: () => "Please wait" },
    },
    PRESET: {
      title: () => "Preset load failed",
      OBJECT: {
        // The title is escaped here because `withError` takes its sentence as finished markup and
        // escapes only the error message.
        text: (objectTitle: string, errorMessage?: string) =>
          withError(html`Failed to load "${objectTitle}" preset.`, errorMessage),
      },
      MATERIAL: {
        text: (presetProjectId: string, presetId: string) =>
          html`Failed to load material preset. Project: ${presetProjectId} Node:${presetId}`,
      },
      ENVIRONMENT: {
        text: (presetProjectId: string, presetId: string) =>
          html`Failed to load environment preset. Project: ${presetProjectId} Node:${presetId}`,
      },
    },
  },

  IMPORT: {
    SAVE: {
      title: () => "Imported files queued",
      text: () => "Your files will be automatically imported after the save is done.",
    },
    DETECTED: {
      title: () => "Imported files detected",
      text: () => "Please wait while we load the unprocessed imported files.",
    },
    CHANGED_OBJECT_SIZE: {
      title: () => "Object's size was changed",
      text: () =>
        "Imported object was bigger than our scene, we scaled it a bit. If you want to get original size back, press the button below",
      cbButtonText: () => "Revert original size",
    },
    CHANGED_OBJECT_POSITION: {
      title: () => "Object's position was changed",
      text: () => "Imported objects is placed to the center of the grid.",
      cbButtonText: () => "Reset to original position",
    },
    WARNING: {
      title: () => "Import warning",
      GEOMETRY: {
        // Both values are escaped, since the name and the error can contain characters that markup
        // would interpret. The break between them is part of the template.
        text: (objectName: string, error: string) =>
          html`Geometry for object "${objectName}" failed to load. <br />${error}`,
      },
      ANIMATION: {
        text: ({ bones, skins, targets }: UnsupportedContent) => {
          // The space belongs to the optional word, so the sentence has no double space when the
          // word is left out.
          const sentence = `Imported file contains unsupported ${bones || skins ? "skeletal " : ""}animations.`;
          // Without names the second sentence would announce an empty list.
          if (targets.size === 0) return sentence;
          // Each name is escaped on its own before joining, because the separator is markup.
          // Escaping the joined string would turn the breaks into visible text.
          const nodes = [...targets].map((name) => html`${name}`).join(" <br />");
          // A plain template, as the nodes are escaped already.
          return `${sentence} Following nodes have been removed or converted to groups:<br />${nodes}`;
        },
      },
    },
    FAILED: {
      title: () => "Import Failed",
      NO_OBJECTS: {
        // Only bones select the first sentence. Content with skins but without bones gets the
        // general one.
        text: ({ bones }: UnsupportedContent) =>
          bones
            ? "Imported file contains animated bones which are not supported, the scene is empty."
            : "There are no valid objects found, the scene is empty.",
      },
    },
    USDZ: { title: () => "USDZ Import Failed" },
    GLB: {
      FAILED: {
        title: () => "GLB Import Failed",
        WRONG_GLTF_VERSION: {
          text: (version: string | number) =>
            html`Trying to import gltf version ${version}. Only versions 2.x are supported.`,
        },
        WRONG_GLB_VERSION: {
          text: (version: string | number) =>
            html`Trying to import glb version ${version}. Only version 2 is supported.`,
        },
        NO_FILE: { text: (uri: string) => html`File ${uri} not found.` },
        WRONG_GLB_FILE: { text: () => "Not a real .glb file." },
        NO_JSON_FILE: { text: () => "First chunk must be JSON." },
        NO_BINARY_FILE: { text: () => "Unable to find chunk containing binary buffer." },
        NO_SCENE_NODES: { text: () => "The main scene does not refer to any node, it's empty." },
        NO_BUFFERS: { text: () => "There are no buffers in imported file, the scene is empty." },
        NO_OBJECTS: { text: () => "There are no valid objects found, the scene is empty" },
        NO_GEOMETRY: {
          // An empty name counts as unknown, just like a missing one, and gives "a node".
          text: (nodeName?: string) => {
            // Only the name needs escaping. The phrase is then finished markup, which the plain
            // template below can take in as it is.
            const node = nodeName ? html`node "${nodeName}"` : "a node";
            return `There is no geometry for ${node}. Skipping this node.`;
          },
        },
      },
    },
    OBJ: {
      title: () => "OBJ Import",
      FAILED: {
        // The failures have their own title; the warning further down has none, so the title of
        // the OBJ group is the nearest one for it.
        title: () => "OBJ Import Failed",
        FACE_WRONG_NUM_OF_VERTICES: {
          text: () => "Invalid number of vertices on a face. Must be at least 3 to form a face.",
        },
        FACE_WRONG_VERTEX_INDEX: { text: () => "Vertex index out of range." },
        FACE_WRONG_VERTEX_INDICES: {
          // The parameters are `unknown` so that whatever was read for an index can be reported,
          // even if it isn't a number. The same holds for the coordinates below.
          text: (vi: unknown, ti: unknown, ni: unknown) =>
            html`Invalid indices for a vertex:<br /> ( ${vi}, ${ti}, ${ni} )`,
        },
        VERTEX: {
          text: (x: unknown, y: unknown, z: unknown) =>
            html`Invalid coordinates of a vertex:<br /> ( ${x}, ${y}, ${z} )`,
        },
        NORMAL: {
          text: (x: unknown, y: unknown, z: unknown) =>
            html`Invalid coordinates of a normal:<br /> ( ${x}, ${y}, ${z} )`,
        },
        UVS: { text: (u: unknown, v: unknown) => html`Invalid uv coordinates:<br /> ( ${u}, ${v} )` },
        NO_OBJECTS: { text: () => "There are no valid objects found, the scene is empty" },
        TRIANGULATION: {
          // The flag separates a result without any geometry from one that is usable but may have
          // gaps.
          text: (isEmpty: boolean) =>
            `Triangulation failed for some faces. The result geometry ${isEmpty ? "is empty" : "may contain holes"}.`,
        },
      },
      WARNING: {
        // Faces come first in the parameters but second in the text. Both are numbers, so the
        // compiler won't notice swapped arguments. With two zeros only the opening words remain,
        // so a caller that wants no empty warning has to check the counts first.
        textGeometry: (noOfInvalidFaces: number, noOfInvalidNormals: number) =>
          "Warning: Importer found" +
          invalidItems(noOfInvalidNormals, "normal", "replaced with zero vector.") +
          invalidItems(
            noOfInvalidFaces,
            "face",
            "skipped. The number of indices must be at least 3 to form a face.",
          ),
      },
    },
  },

  EXPORT: {
    title: () => "Export failed",
    NOT_SUPPORTED: {
      text: () =>
        "Your browser does not support this functionality. Please upgrade to the latest Safari version.",
    },
    ERROR: { text: () => "An unexpected error occurred while exporting." },
    ERROR_GEOM: {
      title: "Geometry Export Error",
      // The link is part of the template and stays markup, while the object's name is escaped. The
      // page opens in a new tab, which leaves the project open.
      text: (objectName: string) =>
        html`UV coordinates of the object ${objectName} are broken. You can recreate them with the Texture Projection. <a href="${UNWRAPPING_HELP}" target="_blank">Unwrapping - Orbiden Documentation</a>`,
    },
    REF: {
      title: () => "Export reference save failed",
      USDZ: {
        text: (errorMessage?: string) =>
          withError("Couldn't save the USDZ url into the project.", errorMessage),
      },
      RENDER: {
        text: (errorMessage?: string) =>
          withError("Couldn't save the render into the project.", errorMessage),
      },
    },
    STL: { text: () => "Stl header is too long." },
  },

  PLUGINS: {
    BOOLEAN: {
      title: () => "Boolean",
      RESULT_ERROR: { text: () => "Boolean was unable to generate a new object." },
    },
    SUBDIVISIONS: {
      title: () => "Subdivision surface",
      RESULT_ERROR: { text: () => "Mesh subdivisions failed." },
    },
  },

  TOOLS: {
    BEVELER: {
      title: () => "Bevel tool",
      INVALID_SELECTION: {
        // The counts are numbers and need no escaping. Each line but the last ends with its own
        // break, because `lines` adds only whitespace.
        text: (removedVerts: number, removedEdges: number) =>
          lines(
            "Invalid selection: <br />",
            `- ${removedVerts} vertices were removed <br />`,
            `- ${removedEdges} edges were removed<br />`,
            "Edges must have 2 faces.<br />",
            "Vertices must have at least 3 edges, but they cannot have more than one selected edge if they have open edges.",
          ),
      },
    },
    BRIDGER: {
      title: () => "Bridge tool",
      INVALID_SELECTION: {
        text: () =>
          lines(
            "Invalid selection! Select one of following: <br />",
            "- Two face groups <br />",
            "- Two polylines <br />",
            "- Two points",
          ),
      },
    },
    CIRCLE_MAKER: {
      title: () => "Circle-Maker tool",
      INVALID_SELECTION: {
        text: () =>
          "Invalid selection! Please connect all edges or faces so that circles can be formed from them.",
      },
    },
    CAPPER: {
      title: () => "Cap tool",
      NO_HOLE_TO_CAP: { text: () => "Unable to find a hole to cap" },
    },
    EDGE_SWAP: {
      title: () => "Edge flip tool",
      INVALID_SELECTION: {
        // Fixed wording that states both conditions, as no argument tells which of them was
        // broken.
        text: () =>
          lines(
            "Invalid selection!<br />",
            "- Edge must have 2 faces with exactly 3 vertices each.<br />",
            "- Edges cannot share a face",
          ),
      },
    },
    SLIDER: {
      title: () => "Slide tool",
      INVALID_SELECTION: {
        // The last line depends on the count: 0 says that no suitable lines are selected, 3 gives
        // "3 lines not suitable". The rules above it are the same in both cases.
        text: (wrongEdges: number) =>
          lines(
            "Wrong lines selected.<br />",
            "- Maximum of two selected lines can meet at vertex<br />",
            "- Selected lines cannot share a face when they share a vertex<br />",
            "- Selected lines cannot be open<br />",
            wrongEdges === 0 ? "- no suitable lines selected" : `- ${wrongEdges} lines not suitable`,
          ),
      },
    },
  },

  API: {
    WORKSPACE: {
      title: () => "Failed to load Workspace",
      // The server's answer is text from outside the engine, so it is escaped and any tags in it
      // show as characters.
      text: (error: string) => html`The server responded with the following message: ${error}`,
    },
  },
} as const;
