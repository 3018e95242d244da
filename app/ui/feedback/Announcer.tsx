import { create } from "zustand";

const useAnnouncement = create(() => ({ text: "" }));

/** Has screen readers say what others see happen somewhere on the screen. */
export const announce = (text: string): void => useAnnouncement.setState({ text });

export function Announcer() {
  return (
    <p className="visually-hidden" role="status">
      {useAnnouncement(({ text }) => text)}
    </p>
  );
}
