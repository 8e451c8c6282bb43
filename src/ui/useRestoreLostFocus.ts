/** Not needed on phones, where the screen reader keeps its position. */
export function useRestoreLostFocus() {}
