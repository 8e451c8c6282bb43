import type {Files} from './types'

export const files: Files = {
  async create(name, {headLength}) {
    const {File, Paths} = await import('expo-file-system')
    const file = new File(Paths.cache, name)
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
        handle.close()
        file.delete()
      },
    }
  },
  /** React Native's own `fetch` sends such a part from the disk; the build chooses it in `.env`. */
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
