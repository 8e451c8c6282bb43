/** Parses forms with large files without copying the files. */
import type {UploadedFile} from './types'

const LINE = '\r\n'

/** Browsers encode only quotes and line breaks in names, phones every letter. */
function decodeName(text: string) {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Returns the fields by name, or undefined if the form is malformed. */
export function parseMultipartForm(body: Buffer, contentType: string) {
  const boundary = /boundary="?([^";]+)"?/i.exec(contentType)?.[1]
  if (!boundary) return undefined
  const fields: Record<string, string | UploadedFile> = {}
  const delimiter = `--${boundary}`
  let start = body.indexOf(delimiter)
  while (start !== -1) {
    const headStart = start + delimiter.length
    if (body.toString('latin1', headStart, headStart + 2) === '--') return fields
    const headEnd = body.indexOf(LINE + LINE, headStart)
    const end = headEnd === -1 ? -1 : body.indexOf(LINE + delimiter, headEnd + LINE.length)
    if (end === -1) return undefined
    const head = body.toString('utf8', headStart, headEnd)
    const name = /[\s;]name="([^"]*)"/i.exec(head)?.[1]
    const fileName = /filename="([^"]*)"/i.exec(head)?.[1]
    const bytes = body.subarray(headEnd + 2 * LINE.length, end)
    if (name === undefined || name === '__proto__') return undefined
    fields[decodeName(name)] =
      fileName === undefined
        ? bytes.toString('utf8')
        : {
            name: decodeName(fileName),
            type: /^content-type:\s*(.*)$/im.exec(head)?.[1]?.trim() ?? '',
            bytes,
          }
    start = end + LINE.length
  }
  return undefined
}
