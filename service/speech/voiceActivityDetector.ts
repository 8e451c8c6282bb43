/** Detects speech by the audio level. */

/** Level of loud audio, in decibels below the maximum. Louder audio has a lower level. */
const LOUD_LEVEL = 45
/** Shorter sounds, such as clicks, don't count as speech. */
const MIN_SPEECH_MS = 60

/**
 * Returns a function that takes the level of each audio packet. `onChange` is called when speech starts and
 * ends.
 */
export function createVoiceActivityDetector(onChange: (isSpeaking: boolean) => void) {
  let isSpeaking = false
  let loudSince: number | null = null
  let lastLoudAt = 0
  return (level: number, now: number, pauseMs: number) => {
    if (level < LOUD_LEVEL) {
      loudSince ??= now
      lastLoudAt = now
      if (isSpeaking || now - loudSince < MIN_SPEECH_MS) return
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
