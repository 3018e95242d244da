/** Covers one of the platform's viewer pages with a message and a link that reloads it; null uncovers it. */
export function showProblem(message: string | null): void {
  const problem = document.getElementById("problem");
  problem?.classList.remove("late"); // the text for a script that doesn't start
  problem?.toggleAttribute("hidden", message === null);
  problem?.firstElementChild?.replaceChildren(message ?? "");
}
