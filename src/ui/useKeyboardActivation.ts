/** Not needed on phones, where screen readers can press every control. */
export function useKeyboardActivation() {}
