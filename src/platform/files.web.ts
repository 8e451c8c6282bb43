import type {Files} from './types'

/** A page has no disk: its files stay in memory, each under an address of its own. */
export const files: Files = {
  async create(_name, {type}) {
    const parts: BlobPart[] = []
    return {
      append: bytes => void parts.push(bytes as Uint8Array<ArrayBuffer>),
      finish: head =>
        URL.createObjectURL(new Blob([head as Uint8Array<ArrayBuffer>, ...parts], {type})),
      discard: () => void (parts.length = 0),
    }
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
  remove: async uri => URL.revokeObjectURL(uri),
}
