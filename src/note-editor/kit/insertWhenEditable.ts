import type {EditorHandle} from './types'

/**
 * Puts something into the note as soon as that can be written in, and once more where the page goes meanwhile.
 * True when the note has it, false when nobody wants it any longer.
 */
export async function insertWhenEditable(
  {whenEditable}: Pick<EditorHandle, 'whenEditable'>,
  insert: () => Promise<void>,
  isWanted: () => boolean = () => true,
): Promise<boolean> {
  for (;;) {
    await whenEditable()
    if (!isWanted()) return false
    try {
      await insert()
      return true
    } catch {
      // The page has gone; the next one gets it.
    }
  }
}
