/*
 * Turns the letters that the platform has sent into a page of cards, each with its time,
 * recipient, text and action link, so that a link such as the one for a new password can be
 * followed without real mail.
 */
import type { PlatformResponse } from "../../http";
import { html } from "../../pages/html";
import { page } from "../../pages/page";
import type { Platform } from "../../platform";

/** Lists every e-mail that the platform has sent. Locally this page is everybody's inbox. */
export function showLetters(platform: Platform): PlatformResponse {
  const letters = platform.letters.all.map(
    ({
      to,
      subject,
      text,
      action,
      sentAt,
    }) => html`<article class="card"><time>${new Date(sentAt).toLocaleString("en-GB")} · to ${to}</time>
<h1>${subject}</h1><p>${text}</p><a class="button" href="${action.path}">${action.label}</a></article>`,
  );
  // The template takes either the list of cards or, when nothing was sent, a single paragraph.
  const body =
    letters.length > 0
      ? letters
      : html`<p>No letters yet. The platform writes when somebody signs up or asks for a new link.</p>`;
  return page("Letters", html`<h1>Letters</h1>${body}`, { wide: true });
}
