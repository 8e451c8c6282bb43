import {type RefObject, useState} from 'react'

/** Leads the user to the end of a text that was dictated; from there on the cursor is theirs. */
export function useCursorAtEnd(field: RefObject<{focus: () => void} | null>) {
  const [selection, setSelection] = useState<{start: number; end: number}>()
  return {
    cursor: {selection, onSelectionChange: () => setSelection(undefined)},
    /** The field shows the text from the next frame on. */
    moveBehind: (text: string) =>
      void requestAnimationFrame(() => {
        field.current?.focus()
        setSelection({start: text.length, end: text.length})
      }),
  }
}
