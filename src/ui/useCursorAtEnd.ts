import {type RefObject, useState} from 'react'

/** Moves the cursor to the end of dictated text. After that, the user controls it. */
export function useCursorAtEnd(field: RefObject<{focus: () => void} | null>) {
  const [selection, setSelection] = useState<{start: number; end: number}>()
  return {
    cursor: {selection, onSelectionChange: () => setSelection(undefined)},
    /** Waits a frame, until the field shows the text. */
    moveCursorToEnd: (text: string) =>
      void requestAnimationFrame(() => {
        field.current?.focus()
        setSelection({start: text.length, end: text.length})
      }),
  }
}
