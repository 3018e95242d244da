import { toLiteral } from "../../expressions/expressionText";
import type { ExpressionValue } from "../../expressions/expressionValue";
import type { InteractionTriggerType } from "../../interactions/model/interactionTypes";
import type { ApiContext } from "../apiContext";
import { isApiEvent, postMessageWithTransfer } from "../apiMessages";
import type { EventCallback } from "../eventManager";

interface ListenerRequest {
  readonly eventType: string;
  /** Functions can't cross a frame: a request without one has the events posted to the framing page. */
  readonly callback?: EventCallback;
}

interface TriggersRequest {
  readonly triggers: readonly InteractionTriggerType[];
}

export const eventOperations = {
  addEventListener({ app, apiId, forwarders }: ApiContext, { eventType, callback }: ListenerRequest): void {
    if (callback) app.eventManager?.connectCallback(eventType, callback);
    if (callback || !app.isInIframe()) return;
    // Every client on the page receives every message, so each event is posted once, however many have subscribed.
    const former = forwarders.get(eventType);
    if (former) app.eventManager?.disconnectCallback(eventType, former);
    const forward = (eventData: unknown) =>
      postMessageWithTransfer(window.parent, {
        qelt_uuid: apiId,
        method: "eventUpdated",
        ok: true,
        data: { eventType, eventData },
      });
    forwarders.set(eventType, forward);
    app.eventManager?.connectCallback(eventType, forward);
  },

  removeEventListener({ app }: ApiContext, { eventType, callback }: ListenerRequest): void {
    app.eventManager?.disconnectCallback(eventType, callback);
  },

  /** Sets the variable whose name is most like the event's, then triggers the event. */
  dispatchEvent(
    { app: { library } }: ApiContext,
    { eventType, value }: { readonly eventType: string; readonly value?: ExpressionValue },
  ): void {
    if (isApiEvent(eventType))
      throw new Error(`Not possible to dispatch internal Orbiden event "${eventType}".`);
    const variable = library.variableLibrary.search(eventType);
    // The value comes from outside, and must not be read as a formula.
    if (variable && value !== undefined)
      variable.input = typeof value === "number" ? value : (toLiteral(value) ?? "0");
    library.interactions.limits.renew(); // the embedding page acts for its user
    library.qeltEventLibrary.caughtEvent(eventType);
  },

  disableInteractions({ app }: ApiContext, { triggers }: TriggersRequest): void {
    for (const trigger of triggers) app.interactionsController.disabledInteractions.add(trigger);
  },

  enableInteractions({ app }: ApiContext, { triggers }: TriggersRequest): void {
    for (const trigger of triggers) app.interactionsController.disabledInteractions.delete(trigger);
  },
};
