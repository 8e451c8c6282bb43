import type {Pickers} from './types'

export const pickers: Pickers = {
  async pickFile(type) {
    const {getDocumentAsync} = await import('expo-document-picker')
    const picked = await getDocumentAsync({type, copyToCacheDirectory: true, base64: false})
    const file = picked.canceled ? undefined : picked.assets[0]
    return file ? {uri: file.uri, name: file.name, size: file.size} : null
  },
}
