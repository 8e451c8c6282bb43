/** Slows the processor to roughly the speed of a phone. */
export const CPU_THROTTLING_RATE = 4
