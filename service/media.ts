/** Images, sounds and films of notes: kept as they come, and handed out to whoever knows the address. */
import {failure} from './failure'
import type {Context, Family, ServiceLocale, ServiceReply, UploadedFile} from './types'
import {bodyOf, isObject, textOf} from './wire'

const copy = {
  ru: {
    wrongType: 'Файл такого типа добавить нельзя',
    gone: 'Файл не найден',
    sample: 'Пример расшифровки: локальный сервис не умеет распознавать речь.',
  },
  en: {
    wrongType: 'A file of this type can’t be added',
    gone: 'The file was not found',
    sample: 'A sample transcript: the local service can’t recognize speech.',
  },
  es: {
    wrongType: 'No se puede añadir un archivo de este tipo',
    gone: 'No se encontró el archivo',
    sample: 'Transcripción de ejemplo: el servicio local no reconoce la voz.',
  },
} satisfies Record<ServiceLocale, unknown>

const isFile = (value: unknown): value is UploadedFile =>
  isObject(value) && value.bytes instanceof Uint8Array

/**
 * The bare type, without what follows it, or nothing where it's another than was asked for. A drawing in
 * SVG can hold scripts, which would run as the service's own.
 */
function mediaType(type: string, kind: string) {
  const [bare = ''] = type.toLowerCase().split(';')
  const isOfKind = /^\w+\/[\w.+-]+$/.test(bare.trim()) && bare.startsWith(`${kind}/`)
  return isOfKind && !bare.includes('svg') && !bare.includes('xml') ? bare.trim() : undefined
}

/** Under an address that nobody can guess: a player sends no token along. */
export function keepMedia({db, randomBytes, userId, request, locale, now}: Context, kind: string) {
  const {file} = bodyOf(request.body)
  const type = isFile(file) ? mediaType(file.type, kind) : undefined
  if (!isFile(file) || file.bytes.length === 0 || !type)
    throw failure(415, copy[locale].wrongType, 'WRONG_FILE_TYPE')
  const id = Buffer.from(randomBytes(24)).toString('base64url')
  db.prepare('INSERT INTO media (id, ownerId, type, bytes, createdAt) VALUES (?, ?, ?, ?, ?)').run(
    id,
    userId,
    type,
    file.bytes,
    now(),
  )
  return {id, url: `/media/${id}`, duration: wavSeconds(file.bytes)}
}

/** How long an uncompressed recording is; other files don't tell it as simply. */
function wavSeconds(bytes: Uint8Array): number | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (bytes.length < 44 || view.getUint32(0) !== 0x52494646 || view.getUint32(8) !== 0x57415645)
    return null
  const bytesInASecond = view.getUint32(28, true)
  return bytesInASecond > 0 ? (bytes.length - 44) / bytesInASecond : null
}

/** A player asks for the piece that it plays next, or jumps to. */
function piece(bytes: Uint8Array, range: string | undefined): ServiceReply {
  const asked = /^bytes=(\d*)-(\d*)$/.exec(range ?? '')
  if (!asked || (!asked[1] && !asked[2])) return {status: 200, body: bytes}
  const last = bytes.length - 1
  const start = asked[1] ? Number(asked[1]) : Math.max(0, bytes.length - Number(asked[2]))
  const end = asked[1] && asked[2] ? Math.min(last, Number(asked[2])) : last
  if (start > end) return {status: 416, headers: {'content-range': `bytes */${bytes.length}`}}
  return {
    status: 206,
    body: bytes.subarray(start, end + 1),
    headers: {'content-range': `bytes ${start}-${end}/${bytes.length}`},
  }
}

export const media: Family = {
  schema: `
    CREATE TABLE IF NOT EXISTS media (
      id TEXT PRIMARY KEY, ownerId TEXT NOT NULL, type TEXT NOT NULL,
      bytes BLOB NOT NULL, createdAt INTEGER NOT NULL
    );
  `,
  routes: [
    {
      method: 'POST',
      path: '/notes/image',
      takesFile: true,
      handle(context) {
        const {id, url} = keepMedia(context, 'image')
        return {id, imageUrl: url}
      },
    },
    {
      method: 'POST',
      path: '/notes/audio',
      takesFile: true,
      handle(context) {
        const {id, url, duration} = keepMedia(context, 'audio')
        return {id, audioUrl: url, duration, transcriptText: copy[context.locale].sample}
      },
    },
    {
      method: 'POST',
      path: '/video',
      takesFile: true,
      handle(context) {
        const {id, url, duration} = keepMedia(context, 'video')
        return {id, videoUrl: url, duration}
      },
    },
    {
      method: 'POST',
      path: '/video/transcribe-existing',
      handle({db, request, userId, locale}) {
        const id = textOf(bodyOf(request.body).id)
        const own = db.prepare('SELECT id FROM media WHERE id = ? AND ownerId = ?').get(id, userId)
        if (!own) throw failure(404, copy[locale].gone)
        return {transcript: copy[locale].sample}
      },
    },
    {
      method: 'GET',
      path: '/media/:id',
      isPublic: true,
      handle({db, params, request, locale}): ServiceReply {
        const stored = db.prepare('SELECT type, bytes FROM media WHERE id = ?').get(params.id!)
        if (!stored) throw failure(404, copy[locale].gone)
        const {status, body, headers} = piece(stored.bytes as Uint8Array, request.headers.range)
        return {
          status,
          body,
          headers: {
            ...headers,
            'accept-ranges': 'bytes',
            'cache-control': 'private, max-age=31536000, immutable',
            'content-type': stored.type as string,
            // Opened by itself it's a page of ours, and must not act as one.
            'content-security-policy': 'sandbox',
            'x-content-type-options': 'nosniff',
          },
        }
      },
    },
  ],
}
