/** The viewport position of the mouse, or of the first touch. One that has ended is among the changed touches. */
export function getClientPoint(event: MouseEvent | TouchEvent): { x: number; y: number } {
  const { clientX, clientY } = "touches" in event ? (event.touches[0] ?? event.changedTouches[0]) : event;
  return { x: clientX, y: clientY };
}
