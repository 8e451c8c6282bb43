import type {Microphone} from './types'

/**
 * Runs beside the page. It hands over a tenth of a second at a time, as 16-bit samples at the device's
 * own rate: not every browser takes a microphone at another.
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

const open = () => navigator.mediaDevices.getUserMedia({audio: true})
const close = (stream: MediaStream) => stream.getTracks().forEach(track => track.stop())

async function startWorklet(context: AudioContext) {
  const script = URL.createObjectURL(new Blob([CAPTURE], {type: 'text/javascript'}))
  await context.audioWorklet.addModule(script).finally(() => URL.revokeObjectURL(script))
  return new AudioWorkletNode(context, 'capture')
}

export const microphone: Microphone = {
  /** A browser asks when the microphone is opened. */
  async requestPermission() {
    const known = await navigator.permissions?.query({name: 'microphone'}).catch(() => null)
    if (known?.state === 'granted') return true
    try {
      close(await open())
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
      if (stream) close(stream)
      context.close().catch(() => {})
    }
    try {
      const worklet = await startWorklet(context)
      worklet.port.onmessage = ({data}: MessageEvent<ArrayBuffer>) =>
        onBuffer({data, sampleRate: context.sampleRate})
      stream = await open()
      context.createMediaStreamSource(stream).connect(worklet)
    } catch (error) {
      stop()
      throw error
    }
    return stop
  },
}
