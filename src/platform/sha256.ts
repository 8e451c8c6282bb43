/** The first 32 bits of the fractional part of a root, as the standard makes its constants. */
const fraction = (value: number) => Math.floor((value - Math.floor(value)) * 2 ** 32) | 0

const primes: number[] = []
for (let candidate = 2; primes.length < 64; candidate++)
  if (primes.every(prime => candidate % prime !== 0)) primes.push(candidate)

const ROUND_CONSTANTS = primes.map(prime => fraction(Math.cbrt(prime)))
const INITIAL_STATE = primes.slice(0, 8).map(prime => fraction(Math.sqrt(prime)))

const rotate = (value: number, bits: number) => (value >>> bits) | (value << (32 - bits))

/** SHA-256 for places without the platform's own digest. */
export function sha256(message: Uint8Array): Uint8Array {
  const blocks = Math.ceil((message.length + 9) / 64)
  const padded = new Uint8Array(blocks * 64)
  padded.set(message)
  padded[message.length] = 0x80
  const view = new DataView(padded.buffer)
  view.setUint32(padded.length - 8, Math.floor((message.length * 8) / 2 ** 32))
  view.setUint32(padded.length - 4, (message.length * 8) >>> 0)

  const state = Int32Array.from(INITIAL_STATE)
  const words = new Int32Array(64)
  for (let block = 0; block < blocks; block++) {
    for (let i = 0; i < 16; i++) words[i] = view.getInt32(block * 64 + i * 4)
    for (let i = 16; i < 64; i++) {
      const early = words[i - 15]!
      const late = words[i - 2]!
      const mixEarly = rotate(early, 7) ^ rotate(early, 18) ^ (early >>> 3)
      const mixLate = rotate(late, 17) ^ rotate(late, 19) ^ (late >>> 10)
      words[i] = words[i - 16]! + mixEarly + words[i - 7]! + mixLate
    }
    let [a, b, c, d, e, f, g, h] = state as unknown as [
      number,
      number,
      number,
      number,
      number,
      number,
      number,
      number,
    ]
    for (let i = 0; i < 64; i++) {
      const sumE = rotate(e, 6) ^ rotate(e, 11) ^ rotate(e, 25)
      const choice = (e & f) ^ (~e & g)
      const first = (h + sumE + choice + ROUND_CONSTANTS[i]! + words[i]!) | 0
      const sumA = rotate(a, 2) ^ rotate(a, 13) ^ rotate(a, 22)
      const majority = (a & b) ^ (a & c) ^ (b & c)
      h = g
      g = f
      f = e
      e = (d + first) | 0
      d = c
      c = b
      b = a
      a = (first + sumA + majority) | 0
    }
    ;[a, b, c, d, e, f, g, h].forEach((value, i) => (state[i] = state[i]! + value))
  }
  const digest = new DataView(new ArrayBuffer(32))
  state.forEach((value, i) => digest.setInt32(i * 4, value))
  return new Uint8Array(digest.buffer)
}
