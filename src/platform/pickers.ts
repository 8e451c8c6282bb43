import type {Pickers} from './types'

export const filePickers: Pickers = {
  async pickSquareImage() {
    const {launchImageLibraryAsync} = await import('expo-image-picker')
    const picked = await launchImageLibraryAsync({
      mediaTypes: ['images'],
      allowsEditing: true,
      aspect: [1, 1],
      quality: 0.8,
    })
    const image = picked.canceled ? undefined : picked.assets[0]
    if (!image) return null
    const {uri, fileName, mimeType, fileSize} = image
    return {
      uri,
      name: fileName?.trim() || undefined,
      type: mimeType ?? undefined,
      size: fileSize ?? undefined,
    }
  },

  async pickFile(type) {
    const {getDocumentAsync} = await import('expo-document-picker')
    const picked = await getDocumentAsync({type, copyToCacheDirectory: true, base64: false})
    const file = picked.canceled ? undefined : picked.assets[0]
    return file ? {uri: file.uri, name: file.name, size: file.size} : null
  },
}
