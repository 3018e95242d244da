import interUrl from "@fontsource/inter/files/inter-latin-400-normal.woff?inline";
import { base64ToBinaryConvert } from "../../../core/files/binary";
import { QeltFont } from "../../../ui/model/qeltFont";

/** A real font, in Node and in a browser. */
export const createTestFont = () =>
  new QeltFont(new Blob([base64ToBinaryConvert(interUrl)]), "Inter", "regular");
