/** Collects how loud a sound is, piece by piece, since a long one doesn't fit into the memory whole. */
export function createLevelMeter() {
  const peaks: number[] = []
  return {
    add(samples: Float32Array) {
      let peak = 0
      for (const sample of samples) peak = Math.max(peak, Math.abs(sample))
      peaks.push(peak)
    },
    /** At most so many bars, each as high as its loudest piece. */
    bars(count: number): number[] {
      if (peaks.length <= count) return peaks
      return Array.from({length: count}, (_, bar) => {
        const start = Math.floor((bar * peaks.length) / count)
        const end = Math.floor(((bar + 1) * peaks.length) / count)
        return Math.max(...peaks.slice(start, end))
      })
    },
  }
}
