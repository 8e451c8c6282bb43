/** On the phone a screen reader presses every control in the same way. */
export function useKeyboardActivation() {}
