/** On the phone a screen reader looks after its own place. */
export function useRestoreLostFocus() {}
