import type {Files} from './types'

/** Opens the folder for persistent files. Android may clear the cache folder, where other files are. */
async function openPersistentFolder() {
  const {Directory, File, Paths} = await import('expo-file-system')
  const folder = new Directory(Paths.document, 'kept')
  folder.create({idempotent: true})
  const find = (prefix: string) =>
    folder.list().filter(entry => entry instanceof File && entry.name.startsWith(prefix))
  return {folder, find: find as (prefix: string) => InstanceType<typeof File>[]}
}
/** Names of persistent files that this run of the app is already writing or recovering. */
const inUse = new Set<string>()

export const files: Files = {
  async create(name, {headLength, isPersistent}) {
    const {File, Paths} = await import('expo-file-system')
    if (isPersistent) inUse.add(name)
    const file = new File(isPersistent ? (await openPersistentFolder()).folder : Paths.cache, name)
    file.create({overwrite: true})
    const handle = file.open()
    handle.writeBytesSync(new Uint8Array(headLength))
    return {
      append: bytes => handle.writeBytesSync(bytes),
      finish(head) {
        handle.offset = 0
        handle.writeBytesSync(head)
        handle.close()
        return file.uri
      },
      discard() {
        try {
          handle.close()
        } finally {
          file.delete()
        }
      },
      leave() {
        handle.close()
        inUse.delete(name)
      },
    }
  },
  async recover(prefix, {headLength, createHead}) {
    for (const file of (await openPersistentFolder()).find(prefix)) {
      if (inUse.has(file.name)) continue
      inUse.add(file.name)
      const contentLength = file.size - headLength
      if (contentLength <= 0) {
        file.delete()
        continue
      }
      const handle = file.open()
      handle.offset = 0
      handle.writeBytesSync(createHead(contentLength))
      handle.close()
      return {uri: file.uri, contentLength}
    }
    return null
  },
  async release(uri) {
    const {File} = await import('expo-file-system')
    inUse.delete(new File(uri).name)
  },
  async removePersistent(prefix) {
    for (const file of (await openPersistentFolder()).find(prefix)) file.delete()
  },
  /** React Native's `fetch` streams such a part from disk. `.env` selects it instead of Expo's. */
  async addToForm(form, field, file) {
    form.append(field, file as unknown as Blob)
  },
  async download(url, name, {headers, signal}) {
    const {File, Paths} = await import('expo-file-system')
    const file = new File(Paths.cache, name)
    try {
      const {uri} = await File.downloadFileAsync(url, file, {headers, signal, idempotent: true})
      return uri
    } catch (error) {
      if (file.exists) file.delete()
      throw error
    }
  },
  async remove(uri) {
    const {File} = await import('expo-file-system')
    const file = new File(uri)
    if (file.exists) file.delete()
  },
}
