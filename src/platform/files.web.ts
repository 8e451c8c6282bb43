import {claimRecording, soundChunkStore} from './soundChunkStore.web'
import type {Files} from './types'

type Bytes = Uint8Array<ArrayBuffer>

/** Names of the persistent files in the browser's storage, by object URL. */
const persistentNames = new Map<string, string>()
/** Names of persistent files that this page is already writing or recovering. */
const inUse = new Set<string>()

function createFileUrl(parts: Bytes[], type: string, persistentName?: string) {
  const uri = URL.createObjectURL(new Blob(parts, {type}))
  if (persistentName !== undefined) persistentNames.set(uri, persistentName)
  return uri
}

/**
 * Browsers have no file system, so files are blobs in memory with object URLs. Persistent ones are also
 * saved in IndexedDB.
 */
export const files: Files = {
  async create(name, {type, isPersistent}) {
    const parts: Bytes[] = []
    let isOpen = true
    if (isPersistent) {
      inUse.add(name)
      await claimRecording(name)
    }
    return {
      append(bytes) {
        // The microphone may deliver a last chunk after the recording has ended. It would remain in storage
        // after the file was discarded.
        if (!isOpen) return
        // If saving fails, the file is still available until the page closes.
        if (isPersistent) soundChunkStore.add(name, parts.length, bytes).catch(() => {})
        parts.push(bytes as Bytes)
      },
      finish(head) {
        isOpen = false
        return createFileUrl([head as Bytes, ...parts], type, isPersistent ? name : undefined)
      },
      discard() {
        isOpen = false
        parts.length = 0
        if (isPersistent) soundChunkStore.remove(name).catch(() => {})
      },
      leave() {
        isOpen = false
        inUse.delete(name)
      },
    }
  },
  async recover(prefix, {type, createHead}) {
    for (const name of await soundChunkStore.find(prefix)) {
      if (inUse.has(name) || !(await claimRecording(name))) continue
      inUse.add(name)
      const parts = await soundChunkStore.read<Bytes>(name)
      const contentLength = parts.reduce((sum, {byteLength}) => sum + byteLength, 0)
      return {
        uri: createFileUrl([createHead(contentLength) as Bytes, ...parts], type, name),
        contentLength,
      }
    }
    return null
  },
  async release(uri) {
    URL.revokeObjectURL(uri)
    inUse.delete(persistentNames.get(uri) ?? '')
    persistentNames.delete(uri)
  },
  async removePersistent(prefix) {
    for (const name of await soundChunkStore.find(prefix)) await soundChunkStore.remove(name)
  },
  async addToForm(form, field, {uri, name, type}) {
    const content = await (await fetch(uri)).blob()
    form.append(field, new File([content], name, {type}))
  },
  async download(url, _name, options) {
    const response = await fetch(url, options)
    if (!response.ok) throw new Error(`The file was answered with ${response.status}`)
    return URL.createObjectURL(await response.blob())
  },
  async remove(uri) {
    URL.revokeObjectURL(uri)
    const name = persistentNames.get(uri)
    if (name === undefined) return
    await soundChunkStore.remove(name)
    persistentNames.delete(uri)
  },
}
