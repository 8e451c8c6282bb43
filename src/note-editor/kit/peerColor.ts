const COLORS = [
  '#ef4444',
  '#f97316',
  '#f59e0b',
  '#22c55e',
  '#14b8a6',
  '#06b6d4',
  '#3b82f6',
  '#6366f1',
  '#8b5cf6',
  '#d946ef',
  '#ec4899',
] as const

/** Returns the colour of a user's cursor as others see it. An ID has the same colour on every device. */
export function getPeerColor(id: string): string {
  let hash = 0
  for (let index = 0; index < id.length; index += 1)
    // Only the shifted part is truncated to 32 bits, not the sum.
    hash = id.charCodeAt(index) + ((hash << 5) - hash)
  return COLORS[Math.abs(hash) % COLORS.length]!
}
