import { useMutation } from "@tanstack/react-query";

/** A card's step, which answers whether the user got on. If not, it counts as failed until the next try. */
export function useStep(run: () => Promise<boolean>) {
  return useMutation({
    networkMode: "always",
    async mutationFn() {
      if (!(await run())) throw new Error("There is still something to do");
    },
  });
}
