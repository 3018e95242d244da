import { useMutation } from "@tanstack/react-query";

/** Runs a card's action, which returns whether the user passed. If not, the step shows as failed until the next try. */
export function useStep(run: () => Promise<boolean>) {
  return useMutation({
    networkMode: "always",
    async mutationFn() {
      if (!(await run())) throw new Error("There is still something to do");
    },
  });
}
