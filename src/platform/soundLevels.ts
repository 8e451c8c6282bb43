/** Collects the peak of each chunk, because a long recording doesn't fit into memory. */
export function createLevelMeter() {
  const peaks: number[] = []
  return {
    add(samples: Float32Array) {
      let peak = 0
      for (const sample of samples) peak = Math.max(peak, Math.abs(sample))
      peaks.push(peak)
    },
    /** Returns at most `count` bars, each as high as the loudest chunk in it. */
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
