import type {Microphone} from './types'

/**
 * Audio worklet that posts chunks of 0.1 s as 16-bit samples at the device's sample rate, because not every
 * browser can resample microphone input.
 */
const CAPTURE = `
registerProcessor('capture', class extends AudioWorkletProcessor {
  samples = new Int16Array(sampleRate / 10)
  count = 0
  process([[input = []]]) {
    for (const value of input) {
      this.samples[this.count++] = Math.max(-1, Math.min(1, value)) * 32767
      if (this.count < this.samples.length) continue
      this.port.postMessage(this.samples.slice().buffer)
      this.count = 0
    }
    return true
  }
})`

const openMicrophone = () => navigator.mediaDevices.getUserMedia({audio: true})
const stopStream = (stream: MediaStream) => stream.getTracks().forEach(track => track.stop())

async function startWorklet(context: AudioContext) {
  const script = URL.createObjectURL(new Blob([CAPTURE], {type: 'text/javascript'}))
  await context.audioWorklet.addModule(script).finally(() => URL.revokeObjectURL(script))
  return new AudioWorkletNode(context, 'capture')
}

export const microphone: Microphone = {
  /** Opens the microphone once, because that is how browsers ask for permission. */
  async requestPermission() {
    const permission = await navigator.permissions?.query({name: 'microphone'}).catch(() => null)
    if (permission?.state === 'granted') return true
    try {
      stopStream(await openMicrophone())
      return true
    } catch {
      return false
    }
  },
  setMode: async () => {},
  async capture(onBuffer) {
    const context = new AudioContext()
    let stream: MediaStream | undefined
    const stop = () => {
      if (stream) stopStream(stream)
      context.close().catch(() => {})
    }
    try {
      const worklet = await startWorklet(context)
      worklet.port.onmessage = ({data}: MessageEvent<ArrayBuffer>) =>
        onBuffer({data, sampleRate: context.sampleRate})
      stream = await openMicrophone()
      context.createMediaStreamSource(stream).connect(worklet)
    } catch (error) {
      stop()
      throw error
    }
    return stop
  },
}
