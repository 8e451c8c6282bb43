import type {EditorHandle} from './types'

/**
 * Inserts content once the note is editable, and retries if the editor page is unloaded meanwhile. Returns true when
 * the content is in the note, false when it is no longer wanted.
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
      // The editor page was unloaded: retry in the next one.
    }
  }
}
