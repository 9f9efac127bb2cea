/** A click is no drag, however unsteady the hand. Defined once: new options would draw every sorted thing again. */
export const grip = { activationConstraint: { distance: 5 } }

/** What is dragged shows by itself where it is going. */
export const silent = {
  announcements: {
    onDragStart: () => undefined,
    onDragOver: () => undefined,
    onDragEnd: () => undefined,
    onDragCancel: () => undefined,
  },
  screenReaderInstructions: { draggable: '' },
}
