/** On the phone the system moves what has the focus into view. */
export const keepFocusAboveBar = () => {}
