import { create } from "zustand";

const useAnnouncement = create(() => ({ text: "" }));
let end: ReturnType<typeof setTimeout>;

/** Has screen readers say what others see happen somewhere on the screen. */
export function announce(text: string): void {
  useAnnouncement.setState({ text });
  clearTimeout(end);
  // Who reads the page line by line would find old news, and the same text again wouldn't be a change.
  end = setTimeout(() => useAnnouncement.setState({ text: "" }), 3000);
}

export function Announcer() {
  return (
    <p className="visually-hidden" role="status">
      {useAnnouncement(({ text }) => text)}
    </p>
  );
}
