export interface AudioPlayerTexts {
  play: string
  pause: string
  seek: string
  actions: string
  deleteAudio: string
  aiRail: string
  addSummary: string
  addContext: string
  playFailed: string
  computingWave: string
}
