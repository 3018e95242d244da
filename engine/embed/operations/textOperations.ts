/*
 * Reads and changes the settings of 3D text objects. Both methods look the object up, refuse other
 * types and answer with the same JSON form. A change assigns its values to the live settings,
 * interprets the text as an expression and waits for the object to be ready, so that the answer
 * describes the finished text.
 */
import { deployment } from "../../core/platform/deployment";
import { Text3D } from "../../objects/text/text3D";
import type { ApiContext, ObjectRequest } from "../apiContext";
import { type Text3dJson, textToJson } from "../json/textJson";
import { assignGiven } from "../json/values";
import { findObject, requireObject } from "../lookups";

export const textOperations = {
  getText3d({ app }: ApiContext, { objectNameOrId }: ObjectRequest): Text3dJson | null {
    const object = findObject(app.library, objectNameOrId);
    if (!object) return null;
    if (!(object instanceof Text3D))
      throw new Error("Is not possible to get a text 3d values from a non text 3d object.");
    return textToJson(object);
  },

  /** The text keeps its font when the font library doesn't have the requested one. */
  async setText3d(
    { app }: ApiContext,
    { objectNameOrId, settings: changes }: ObjectRequest<{ settings: Partial<Text3dJson> }>,
  ): Promise<Text3dJson> {
    const { fonts } = app.library;
    const { text, fontFamily, weight, fontSize, distanceX, distanceY, textAlign, textHeight } = changes;
    const { curveSegments, amount, contourOffset } = changes;
    const namesFont = Boolean(fontFamily || weight);
    // The fonts have to be loaded before one is looked up. The object is fetched after this wait,
    // since the scene may change in the meantime.
    if (namesFont && deployment.webFontService.key) await app.whileAlive(fonts.initGoogleFonts());
    const object = requireObject(app.library, objectNameOrId);
    if (!(object instanceof Text3D))
      throw new Error("Is not possible to set a text 3d values from a non text 3d object.");

    const { settings } = object;
    const former = textToJson(object);
    // The half that isn't named comes from the present font: a request for just a weight keeps the
    // family.
    const font = namesFont ? fonts.getFont(fontFamily || former.fontFamily, weight || former.weight) : null;
    assignGiven(settings.fontSettings, { fontSize, distanceX, distanceY, textAlign, textHeight });
    assignGiven(settings.object, { curveSegments, amount, contourOffset });
    // The text is stored as the input of an expression, so it has to be interpreted before it
    // counts.
    assignGiven(settings, { expressionInput: text, font });
    settings.expression.interpret();
    await app.whileAlive(object.waitTillReady());
    return textToJson(object);
  },
};
