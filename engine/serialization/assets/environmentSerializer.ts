/*
 * Turns a scene background and its HDR lighting into a stored node, and fills a background from
 * such a node. Tables of fields serve both directions and fix the order of the keys, while files
 * and images are linked by an index into the dependency lists. Reading takes the HDR image first
 * and then splits by version: from version 3 the tables do most of the work, below that the type
 * of the background is worked out from a few switches. The background is filled in place, so what
 * a node does not settle can keep its former value.
 */
import { OBJECT_FIT } from "../../core/enums";
import { Color } from "../../core/math";
import { getEnvironmentThumbnailLink } from "../../core/platform/contentUrls";
import { isNullValue } from "../../core/values/plainValues";
import { BackgroundType, type BGOptions } from "../../materials/environment/bgOptions";
import type { HDRBGOptions } from "../../materials/environment/hdrBgOptions";
import type { HDRImage } from "../../materials/environment/hdrImage";
import type { ImageBGOptions } from "../../materials/environment/imageBgOptions";
import { QeltTexture } from "../../textures/qeltTexture";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { getDependency, type NodeRecord } from "../nodeRecord";
import {
  type Field,
  group,
  orElse,
  plain,
  readFields,
  type StoredRecord,
  storedField,
  writeFields,
} from "../records/fieldTable";
import { currentEnvironmentVersion } from "../records/formatVersions";
import {
  type DirectionalShadowRecord,
  deserializeShadowDirectional,
  serializeShadowDirectional,
} from "../records/shadowRecords";
import { FILTER_FIELDS, MAPPING_FIELDS } from "../records/textureSlotRecord";
import type { NodeSource, SerializedObject } from "../serializer";
import { isStoredResolution } from "./textureFormats";

export interface EnvironmentNode extends NodeRecord {
  readonly version?: number;
  readonly name: string;
  readonly hdrZipDependencyIdx?: number;
  /** From version 3. */
  readonly background?: {
    readonly type?: string;
    /** The input; some nodes have three numbers. */
    readonly color?: string | readonly number[];
    /**
     * An index of -1 means that no image is linked.
     */
    readonly image?: StoredRecord & { readonly imageDependencyIdx?: number };
  };

  // Versions 1 and 2
  readonly color?: string | number;
  readonly colorEnabled?: boolean;
  // Version 2, whose image is a binary of the node
  readonly imageFit?: boolean;
  readonly imageName?: string;
  readonly imageDependencyIdx?: number;
  readonly imageEnable?: boolean;

  /**
   * Lets the field tables reach keys that are not declared above, such as shadow or blurLevel.
   */
  readonly [key: string]: unknown;
}

/**
 * The ids are left out because reading fills a background that exists already and creates no
 * object of its own.
 */
export interface EnvironmentSource extends Omit<NodeSource<EnvironmentNode>, "id" | "instanceId"> {
  readonly thumbnails?: readonly (string | null | undefined)[] | null;
  readonly libraryItem?: boolean;
}

/**
 * Reading searches this map by name, so no two types may share one.
 */
const TYPE_NAMES = new Map<BackgroundType, string>([
  [BackgroundType.NONE, "none"],
  [BackgroundType.COLOR, "color"],
  [BackgroundType.HDR_ENVIRONMENT, "hdr"],
  [BackgroundType.IMAGE, "image"],
]);

/** The input; older nodes have the value. */
function expression(name: "intensity" | "rotation"): Field<HDRBGOptions> {
  return storedField<HDRBGOptions, string | number>(
    name,
    (hdr) => hdr[`${name}Input`],
    (stored, hdr) => {
      // The stored type decides what is meant: the number 0.5 is the value itself and shows up as
      // the input "50", whereas the string "25 * 2" is an input to be evaluated.
      if (typeof stored === "number") hdr[name] = stored;
      else hdr[`${name}Input`] = stored;
    },
  );
}

/** What all versions have, some of it optionally. */
const LIGHTING_FIELDS: readonly Field<HDRBGOptions>[] = [
  plain("baseIntensity"),
  plain("baseRotation"),
  expression("intensity"),
  expression("rotation"),
  storedField<HDRBGOptions, DirectionalShadowRecord>(
    "shadow",
    ({ shadow }) => serializeShadowDirectional(shadow),
    (stored, { shadow }) => deserializeShadowDirectional(shadow, stored),
  ),
  plain("reflectionShadow", "shadowReflectionIntensity"),
  plain("shadowSoftnessDegrees"),
  plain("shadowIntensitySingle"),
  plain("blurLevel"),
];

/**
 * These filters belong to the HDR image, not to the options, so without an image there is nothing
 * to write or to fill.
 */
const HDR_FILTER_FIELDS: readonly Field<HDRImage["filters"]>[] = [
  plain("hue"),
  plain("saturation"),
  plain("filteringMinRoughness"),
];

/** What version 3 added. */
const DISPLAY_FIELDS: readonly Field<HDRBGOptions>[] = [
  storedField<HDRBGOptions, number>(
    "resolution",
    ({ hdrImage }) => hdrImage?.resolution,
    (resolution, { hdrImage }) => {
      // Needs the image to be in place before the fields are read. A resolution that is not one of
      // the stored ones leaves the image as it is.
      if (hdrImage && isStoredResolution(resolution)) hdrImage.resolution = resolution;
    },
  ),
  plain("projected"),
  plain("groundSize"),
  orElse(plain("blurBackground"), true),
  storedField<HDRBGOptions, StoredRecord>(
    "postprocessing",
    ({ hdrImage }) => (hdrImage ? writeFields(HDR_FILTER_FIELDS, hdrImage.filters) : {}),
    (stored, { hdrImage }) => hdrImage && readFields(HDR_FILTER_FIELDS, stored, hdrImage.filters),
  ),
];

const IMAGE_FIELDS: readonly Field<ImageBGOptions>[] = [
  plain("fit"),
  group("mapping", ({ mapping }: ImageBGOptions) => mapping, MAPPING_FIELDS),
  group("postprocessing", ({ filters }: ImageBGOptions) => filters, FILTER_FIELDS),
];

/** Writes and reads the background of a scene, together with the environment that lights it. */
export class EnvironmentSerializer {
  serialize(
    tracker: FileStatisticsTracker,
    background: BGOptions,
    helper = new DataSerializerHelper(),
  ): SerializedObject<EnvironmentNode> & { readonly thumbnails: string[] } {
    const { hdrOptions: hdr, imageOptions } = background;
    const file = hdr.hdrImage && helper.serializeHdrImage(hdr.hdrImage, true);
    // The image is linked only while it is the background shown. With another type the index is -1
    // and the link is dropped, yet fit, mapping and filters are still written.
    const image = background.type === BackgroundType.IMAGE ? imageOptions.image : null;
    // Adds the size when the promise of the blob resolves, so the tracker is complete only after
    // the binaries have been awaited. A null blob counts as 0 and is passed on.
    const track = (blob: Blob | null) => {
      tracker.environment += blob?.size ?? 0;
      return blob;
    };
    // Both dependency lists hold one entry at most, which is why 0 and -1 are the only indices
    // written.
    return {
      node: {
        version: currentEnvironmentVersion,
        name: hdr.name,
        hdrZipDependencyIdx: file ? 0 : -1,
        ...writeFields([...LIGHTING_FIELDS, ...DISPLAY_FIELDS], hdr),
        background: {
          type: TYPE_NAMES.get(background.type),
          color: background.backgroundColorInput,
          image: { imageDependencyIdx: image ? 0 : -1, ...writeFields(IMAGE_FIELDS, imageOptions) },
        },
        nodeDependencies: image ? [image.getDatabaseId()] : [],
        binaryDependencies: file ? [file.binaryDependencyFileName] : [],
        referenceDependencies: [],
      },
      binaryDependencies: file ? [file.binaryDependencyPromiseBlob?.then(track) ?? null] : [],
      thumbnails: [hdr.thumbnail ?? ""],
    };
  }

  /** Fills the given background. */
  deserialize(source: EnvironmentSource, background: BGOptions): void {
    // A caller that wants to know afterwards whether an older layout was read must pass its own
    // helper, since the flag is kept there.
    const {
      node,
      binaryDependencies = [],
      dataDeserializerHelper: helper = new DataDeserializerHelper(),
    } = source;
    const { name, binaryDependencies: names, hdrZipDependencyIdx } = node;
    helper.updateEnvironmentChangedVersion(node);
    // Has to come before the fields: resolution and HDR filters are written to this image and are
    // skipped when there is none.
    background.hdrOptions.hdrImage = helper.deserializeHDRImage(
      name,
      names,
      binaryDependencies,
      hdrZipDependencyIdx,
    );
    background.hdrOptions.name = name;
    // A missing version counts as 0 and takes the path for old nodes.
    if ((node.version ?? 0) > 2) this.deserializeVersion3AndMore(source, background);
    else this.deserializeVersion2AndLess(source, background, helper);
  }

  private deserializeVersion3AndMore(source: EnvironmentSource, background: BGOptions): void {
    const { hdrOptions: hdr, imageOptions } = background;
    readFields([...LIGHTING_FIELDS, ...DISPLAY_FIELDS], source.node, hdr);
    const thumbnail = source.thumbnails?.[0];
    // Without a stored thumbnail this path sets null, while the path for old nodes sets an empty
    // string.
    setThumbnail(hdr, isNullValue(thumbnail) ? null : (thumbnail as string));
    hdr.libraryItem = source.libraryItem ?? false;

    // A node without this block yields no colour and no type name, so the background keeps both.
    const { type: typeName, color, image } = source.node.background ?? {};
    if (color !== undefined && color !== null) readBackgroundColor(background, color);
    // Assigned even if nothing was found, so an image from before does not survive. It must
    // precede the choice of the type, which depends on it.
    imageOptions.image = getDependency(source.nodeDependencies ?? [], image?.imageDependencyIdx, QeltTexture);
    readFields(IMAGE_FIELDS, image, imageOptions);

    const type = [...TYPE_NAMES.keys()].find((type) => TYPE_NAMES.get(type) === typeName);
    // The image type is taken only with an image at hand, and an unknown name matches nothing. In
    // both cases the type stays what it was.
    if (type !== undefined && (type !== BackgroundType.IMAGE || imageOptions.image)) background.type = type;
  }

  /**
   * The type is settled in steps, and a later step overrides an earlier one: it starts as COLOR,
   * becomes HDR_ENVIRONMENT from version 1 if the colour is switched off, and IMAGE in version 2
   * if the image was found and is enabled.
   */
  private deserializeVersion2AndLess(
    { node, thumbnails, binaryDependencies = [] }: EnvironmentSource,
    background: BGOptions,
    helper: DataDeserializerHelper,
  ): void {
    const { hdrOptions: hdr, imageOptions } = background;
    const { version = 0, intensity, rotation, baseIntensity, baseRotation } = node;
    background.type = BackgroundType.COLOR;
    // Nodes without intensity or rotation have just the base values, which then fill both: a
    // baseIntensity of 2 alone also gives an intensity of 2.
    readFields(
      LIGHTING_FIELDS,
      { ...node, intensity: intensity ?? baseIntensity, rotation: rotation ?? baseRotation },
      hdr,
    );
    hdr.blurBackground = true;
    setThumbnail(hdr, thumbnails?.[0] || "");
    // Below version 1 a stored colour is ignored, and the background keeps its own.
    if (version < 1) return;

    // The digits alone are no colour to the expression, so the colour is set first.
    const color = new Color(node.color);
    background.backgroundColor = color;
    // The colour 0x0000ff gives the input "0000ff", without a number sign. After a save,
    // readBackgroundColor takes such digits for a colour again.
    background.backgroundColorInput = color.getHexString();
    if (!node.colorEnabled) background.type = BackgroundType.HDR_ENVIRONMENT;
    if (version < 2) return;

    imageOptions.fit = node.imageFit ? OBJECT_FIT.CONTAIN : OBJECT_FIT.COVER;
    const { imageName, binaryDependencies: names, imageDependencyIdx } = node;
    const image = helper.deserializeImageTexture(imageName, names, binaryDependencies, imageDependencyIdx);
    // If no image is found, the options keep the one they have.
    if (image) imageOptions.image = image;
    if (image && node.imageEnable) background.type = BackgroundType.IMAGE;
  }
}

function setThumbnail(hdr: HDRBGOptions, thumbnail: string | null): void {
  hdr.thumbnail = thumbnail;
  hdr.thumbnailLink = getEnvironmentThumbnailLink(thumbnail ?? "");
}

/**
 * Tries the forms from the most definite to the least: numbers, a leading number sign, six
 * hexadecimal digits, and otherwise a formula. The colour forms run on to the last line, which
 * brings the input in step with the colour.
 */
function readBackgroundColor(background: BGOptions, stored: string | readonly number[]): void {
  if (typeof stored !== "string") {
    background.backgroundColor = new Color().fromArray(stored as number[]);
  } else if (stored.startsWith("#")) {
    background.setColorFromString(stored);
  } else if (/^[0-9a-f]{6}$/i.test(stored)) {
    // Exactly six digits in either case count, so "FF8800" becomes a colour while "tint * 2" falls
    // through to the formula.
    background.setColorFromString(`#${stored}`);
  } else {
    console.warn("Unknown color format, assuming it is a variable expression:", stored);
    // Returns at once, because the last line would replace the formula with the present colour.
    background.backgroundColorInput = stored;
    return;
  }
  // Setting the colour that is there already would leave a former formula in place.
  background.backgroundColorInput = background.getColorAsHexString();
}
