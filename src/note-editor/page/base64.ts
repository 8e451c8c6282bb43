/** Bytes are converted in chunks, because engines limit the number of arguments of a call. */
const CHUNK_SIZE = 0x8000

export function toBase64(bytes: Uint8Array): string {
  let text = ''
  for (let start = 0; start < bytes.length; start += CHUNK_SIZE)
    text += String.fromCharCode(...bytes.subarray(start, start + CHUNK_SIZE))
  return btoa(text)
}

/** Uses a loop, because `Uint8Array.from` is a hundred times slower. */
export function fromBase64(text: string): Uint8Array {
  const letters = atob(text)
  const bytes = new Uint8Array(letters.length)
  for (let index = 0; index < letters.length; index += 1) bytes[index] = letters.charCodeAt(index)
  return bytes
}
