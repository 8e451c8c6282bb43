/** Images, audio and videos of notes. Whoever knows a file's URL can download it. */
import type {DatabaseSync} from 'node:sqlite'
import {serviceError} from './serviceError'
import type {
  RequestContext,
  ServiceModule,
  ServiceLocale,
  ServiceReply,
  UploadedFile,
} from './types'
import {objectOrEmpty, isObject, StreamedBody, stringOrEmpty} from './payload'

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
 * Returns the media type without its parameters, or undefined if it isn't of this kind. SVG is refused
 * because it can contain scripts, which would run with the service's origin.
 */
function mediaType(type: string, kind: string) {
  const [bare = ''] = type.toLowerCase().split(';')
  const isOfKind = /^\w+\/[\w.+-]+$/.test(bare.trim()) && bare.startsWith(`${kind}/`)
  return isOfKind && !bare.includes('svg') && !bare.includes('xml') ? bare.trim() : undefined
}

const CHUNK_SIZE = 2 * 1024 * 1024

/**
 * Splits a file into chunks that are written one at a time, since writing a whole video at once would block
 * the service for seconds.
 */
function writeChunks({db}: Pick<RequestContext, 'db'>, id: string, bytes: Uint8Array) {
  const write = db.prepare('INSERT INTO media_pieces VALUES (?, ?, ?)')
  return Array.from({length: Math.ceil(bytes.length / CHUNK_SIZE)}, (_, index) => () => {
    write.run(id, index, bytes.subarray(index * CHUNK_SIZE, (index + 1) * CHUNK_SIZE))
  })
}

/** Stores the uploaded file under an unguessable ID, because media players send no access token. */
export function storeMedia(context: RequestContext, kind: string) {
  const {db, randomBytes, userId, request, locale, now, runSlowWork} = context
  const {file} = objectOrEmpty(request.body)
  const type = isFile(file) ? mediaType(file.type, kind) : undefined
  if (!isFile(file) || file.bytes.length === 0 || !type)
    throw serviceError(415, copy[locale].wrongType, 'WRONG_FILE_TYPE')
  const {bytes} = file
  const startFile = () => {
    const id = Buffer.from(randomBytes(24)).toString('base64url')
    db.prepare(
      "INSERT INTO media (id, ownerId, type, bytes, createdAt) VALUES (?, ?, ?, x'', ?)",
    ).run(id, userId, type, now())
    return {id, pieces: writeChunks(context, id, bytes)}
  }
  const id = runSlowWork('media', {
    runSync() {
      const {id, pieces} = startFile()
      for (const write of pieces) write()
      return id
    },
    async runAsync() {
      const {id, pieces} = startFile()
      for (const write of pieces) {
        write()
        await new Promise(resolve => setImmediate(resolve))
      }
      return id
    },
  })
  return {id, url: `/media/${id}`, duration: wavSeconds(bytes)}
}

/** Returns the duration of a WAV file. Other formats would need a decoder, so theirs is null. */
function wavSeconds(bytes: Uint8Array): number | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (bytes.length < 44 || view.getUint32(0) !== 0x52494646 || view.getUint32(8) !== 0x57415645)
    return null
  const bytesPerSecond = view.getUint32(28, true)
  return bytesPerSecond > 0 ? (bytes.length - 44) / bytesPerSecond : null
}

/** Older databases store each file as a whole in `media`, newer ones in chunks. */
function sizeOf(db: DatabaseSync, id: string) {
  const {size} = db
    .prepare(
      `SELECT length(bytes) + (SELECT coalesce(sum(length(bytes)), 0) FROM media_pieces
        WHERE mediaId = media.id) AS size FROM media WHERE id = ?`,
    )
    .get(id)!
  return Number(size)
}

function* readChunks(
  db: DatabaseSync,
  id: string,
  start: number,
  end: number,
): Generator<Uint8Array, void> {
  const whole = db.prepare('SELECT bytes FROM media WHERE id = ?').get(id)?.bytes as
    | Uint8Array
    | undefined
  if (whole?.length) {
    yield whole.subarray(start, end)
    return
  }
  const read = db.prepare('SELECT bytes FROM media_pieces WHERE mediaId = ? AND position = ?')
  for (let position = Math.floor(start / CHUNK_SIZE); position * CHUNK_SIZE < end; position += 1) {
    const piece = read.get(id, position)?.bytes as Uint8Array | undefined
    if (!piece) return
    yield piece.subarray(Math.max(0, start - position * CHUNK_SIZE), end - position * CHUNK_SIZE)
  }
}

/** Media players request the byte range that they play next. */
function serveRange(db: DatabaseSync, id: string, range: string | undefined): ServiceReply {
  const size = sizeOf(db, id)
  const read = (start: number, end: number) => ({
    body: new StreamedBody(() => readChunks(db, id, start, end)),
    headers: {'content-length': String(end - start)},
  })
  const match = /^bytes=(\d*)-(\d*)$/.exec(range ?? '')
  if (!match || (!match[1] && !match[2])) return {status: 200, ...read(0, size)}
  const last = size - 1
  const start = match[1] ? Number(match[1]) : Math.max(0, size - Number(match[2]))
  const end = match[1] && match[2] ? Math.min(last, Number(match[2])) : last
  if (start > end) return {status: 416, headers: {'content-range': `bytes */${size}`}}
  const {body, headers} = read(start, end + 1)
  return {
    status: 206,
    body,
    headers: {...headers, 'content-range': `bytes ${start}-${end}/${size}`},
  }
}

export const media: ServiceModule = {
  schema: `
    CREATE TABLE IF NOT EXISTS media (
      id TEXT PRIMARY KEY, ownerId TEXT NOT NULL, type TEXT NOT NULL,
      bytes BLOB NOT NULL, createdAt INTEGER NOT NULL
    );
    CREATE TABLE IF NOT EXISTS media_pieces (
      mediaId TEXT NOT NULL REFERENCES media (id) ON DELETE CASCADE,
      position INTEGER NOT NULL, bytes BLOB NOT NULL, UNIQUE (mediaId, position)
    );
  `,
  routes: [
    {
      method: 'POST',
      path: '/notes/image',
      takesFile: true,
      handle(context) {
        const {id, url} = storeMedia(context, 'image')
        return {id, imageUrl: url}
      },
    },
    {
      method: 'POST',
      path: '/notes/audio',
      takesFile: true,
      handle(context) {
        const {id, url, duration} = storeMedia(context, 'audio')
        return {id, audioUrl: url, duration, transcriptText: copy[context.locale].sample}
      },
    },
    {
      method: 'POST',
      path: '/video',
      takesFile: true,
      handle(context) {
        const {id, url, duration} = storeMedia(context, 'video')
        return {id, videoUrl: url, duration}
      },
    },
    {
      method: 'POST',
      path: '/video/transcribe-existing',
      handle({db, request, userId, locale}) {
        const id = stringOrEmpty(objectOrEmpty(request.body).id)
        const ownFile = db
          .prepare('SELECT id FROM media WHERE id = ? AND ownerId = ?')
          .get(id, userId)
        if (!ownFile) throw serviceError(404, copy[locale].gone)
        return {transcript: copy[locale].sample}
      },
    },
    {
      method: 'GET',
      path: '/media/:id',
      isPublic: true,
      handle({db, params, request, locale}): ServiceReply {
        const stored = db.prepare('SELECT type FROM media WHERE id = ?').get(params.id!)
        if (!stored) throw serviceError(404, copy[locale].gone)
        const {status, body, headers} = serveRange(db, params.id!, request.headers.range)
        return {
          status,
          body,
          headers: {
            ...headers,
            'accept-ranges': 'bytes',
            'cache-control': 'private, max-age=31536000, immutable',
            'content-type': stored.type as string,
            // Opened directly, the file has the service's origin, so it must not run scripts.
            'content-security-policy': 'sandbox',
            'x-content-type-options': 'nosniff',
          },
        }
      },
    },
  ],
}
