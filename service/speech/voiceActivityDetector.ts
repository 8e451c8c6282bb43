/** Tells speech from silence by how loud the sound is. */

/** Decibels below the loudest possible sound. */
const LOUD = 45
/** A click is no word. */
const SHORTEST_SPEECH_MS = 60

/** Gets the level of each piece of sound as it arrives, and tells when somebody begins to speak and pauses. */
export function createVoiceActivityDetector(onChange: (isSpeaking: boolean) => void) {
  let isSpeaking = false
  let loudSince: number | null = null
  let lastLoudAt = 0
  return (level: number, now: number, pauseMs: number) => {
    if (level < LOUD) {
      loudSince ??= now
      lastLoudAt = now
      if (isSpeaking || now - loudSince < SHORTEST_SPEECH_MS) return
      isSpeaking = true
      onChange(true)
    } else if (!isSpeaking) {
      loudSince = null
    } else if (now - lastLoudAt >= pauseMs) {
      isSpeaking = false
      loudSince = null
      onChange(false)
    }
  }
}
