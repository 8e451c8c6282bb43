/** Reads a form with files in place: a film of hundreds of megabytes is neither copied nor searched byte by byte. */
import type {UploadedFile} from './types'

const LINE = '\r\n'

/** "%22" and "%0D%0A" are how browsers write what would end the name; phones write every letter so. */
function decoded(text: string) {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** The fields by name, or nothing when the form can't be read. */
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
    fields[decoded(name)] =
      fileName === undefined
        ? bytes.toString('utf8')
        : {
            name: decoded(fileName),
            type: /^content-type:\s*(.*)$/im.exec(head)?.[1]?.trim() ?? '',
            bytes,
          }
    start = end + LINE.length
  }
  return undefined
}
