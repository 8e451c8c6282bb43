import {claimRecording, soundChunkStore} from './soundChunkStore.web'
import type {Files} from './types'

type Bytes = Uint8Array<ArrayBuffer>

/** The names of finished files that are also kept in the browser's storage, by their addresses. */
const persistentNames = new Map<string, string>()
/** The names of the kept files that somebody in this page sees to. */
const inUse = new Set<string>()

function finish(parts: Bytes[], type: string, keptName?: string) {
  const uri = URL.createObjectURL(new Blob(parts, {type}))
  if (keptName !== undefined) persistentNames.set(uri, keptName)
  return uri
}

/** A page has no disk: its files stay in memory, each under an address of its own. */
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
        // A microphone's last sound may come after its end, and would outlast a discarded file.
        if (!isOpen) return
        // Without the storage the file still lasts as long as the page.
        if (isPersistent) soundChunkStore.add(name, parts.length, bytes).catch(() => {})
        parts.push(bytes as Bytes)
      },
      finish(head) {
        isOpen = false
        return finish([head as Bytes, ...parts], type, isPersistent ? name : undefined)
      },
      discard() {
        isOpen = false
        parts.length = 0
        if (isPersistent) soundChunkStore.remove(name).catch(() => {})
      },
    }
  },
  async recover(beginning, {type, createHead}) {
    for (const name of await soundChunkStore.find(beginning)) {
      if (inUse.has(name) || !(await claimRecording(name))) continue
      inUse.add(name)
      const parts = await soundChunkStore.read<Bytes>(name)
      const contentLength = parts.reduce((sum, {byteLength}) => sum + byteLength, 0)
      return {
        uri: finish([createHead(contentLength) as Bytes, ...parts], type, name),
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
  async removePersistent(beginning) {
    for (const name of await soundChunkStore.find(beginning)) await soundChunkStore.remove(name)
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
