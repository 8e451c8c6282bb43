/** What the app gives the editor page before it runs. */

export const NOTE_COLLABORATION_BRIDGE_NAME = 'tandeoCollaboration'
export const NOTE_CALL_SUMMARY_NODE = 'callSummary'

export interface NoteCollaborationConfig {
  collaborationEnabled: boolean
  authSessionVersion: number
  noteId: string
  wsUrl: string
  accessToken: string | null
  fingerprint: string | null
  canEdit: boolean
  canSeedInitialContent: boolean
  /** The JSON text of the document to begin with. */
  initialContent: string
  initialText: string
  initialTitle: string
  user: {id: string; name: string; email: string | null; avatarUrl: string | null; color: string}
  /** What earlier pages of this shared note couldn't send. */
  unsentEdits: readonly string[]
}

export interface EditorSetup {
  /** The names of the bridges in force. */
  bridges: readonly string[]
  configuration: {
    [NOTE_COLLABORATION_BRIDGE_NAME]: NoteCollaborationConfig
    [NOTE_CALL_SUMMARY_NODE]: {label: string}
    placeholder: {placeholder: string}
    /** What the editor is called, for who doesn't see it. */
    core: {label: string}
    /** What an item without words is called. */
    taskList: {emptyItem: string}
  }
  isEditable: boolean
  /** Lets the page run the scripts that the app sends it, and no others. */
  nonce: string
}

const LONE_SURROGATE = /[\uD800-\uDBFF](?![\uDC00-\uDFFF])|(?<![\uD800-\uDBFF])[\uDC00-\uDFFF]/g
const ESCAPED_SURROGATE = /%u([0-9A-F]{4})/g

/**
 * The text without any character that ends a script or a quoted text. Half a character, as a cut-off emoji
 * leaves it, has no such form and gets one of its own.
 */
export function encodeText(text: string): string {
  const encode = (part: string) => encodeURIComponent(part).replaceAll("'", '%27')
  const halves = text.match(LONE_SURROGATE) ?? []
  return text
    .split(LONE_SURROGATE)
    .map((part, index) => {
      const half = halves[index]
      return encode(part) + (half ? `%u${half.charCodeAt(0).toString(16).toUpperCase()}` : '')
    })
    .join('')
}

export const decodeText = (text: string): string =>
  text
    .split(ESCAPED_SURROGATE)
    .map((part, index) =>
      index % 2 ? String.fromCharCode(Number.parseInt(part, 16)) : decodeURIComponent(part),
    )
    .join('')

/** The value with every text in it, at any depth, put through `change`. */
export function mapStringsDeep<Value>(value: Value, change: (text: string) => string): Value {
  if (typeof value === 'string') return change(value) as Value
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value))
    return value.map((inner: unknown) => mapStringsDeep(inner, change)) as Value
  return Object.fromEntries(
    Object.entries(value).map(([key, inner]) => [key, mapStringsDeep(inner, change)]),
  ) as Value
}
