/**
 * FNV-1a hash of the UTF-16 units. Avatars and colours are derived from it, so it must be the same on all
 * devices.
 */
export function hashText(text: string): number {
  let hash = 0x811c9dc5
  for (let at = 0; at < text.length; at += 1)
    hash = Math.imul(hash ^ text.charCodeAt(at), 0x01000193) >>> 0
  return hash
}
