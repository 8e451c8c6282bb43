/*
 * Turns a seed string into text, background and border colours that share one hue. The seed's hash
 * gives a base hue, which is moved away from the hues of occupied colours. A seeded generator then
 * picks saturation and lightness, and the text is darkened until it is readable on the background.
 * To replace a palette, the same steps are repeated with rising variants until all three colours
 * differ from the current ones.
 */
import {hashText} from '@/data/model/hashText'
import type {Workspace} from '@/data/types'

export type WorkspacePalette = Required<Pick<Workspace, 'color' | 'bgColor' | 'borderColor'>>

type Rgb = readonly [number, number, number]

/** In degrees. Multiples of it are spread evenly around the colour wheel. */
const GOLDEN_ANGLE = 137.507764
/**
 * Limits both the search for a free hue and the search for a new palette.
 */
const MAX_ATTEMPTS = 36
const READABLE_CONTRAST = 4.5
const MIN_TEXT_LIGHTNESS = 20

/**
 * Saturation and lightness run from 0 to 100. For 210, 50, 40 the sector is 3.5, `chroma` 0.4,
 * `second` 0.2 and `least` 0.2, which gives 51, 102, 153.
 */
export function hslToRgb(hue: number, saturation: number, lightness: number): Rgb {
  // The double remainder also brings negative hues into range: -30 becomes 330.
  const sector = (((hue % 360) + 360) % 360) / 60
  const light = lightness / 100
  const chroma = (1 - Math.abs(2 * light - 1)) * (saturation / 100)
  const second = chroma * (1 - Math.abs((sector % 2) - 1))
  const least = light - chroma / 2
  const sectors = [
    [chroma, second, 0],
    [second, chroma, 0],
    [0, chroma, second],
    [0, second, chroma],
    [second, 0, chroma],
    [chroma, 0, second],
  ] as const
  const [red, green, blue] = sectors[Math.min(5, Math.floor(sector))]!
  const channel = (value: number) => Math.round((value + least) * 255)
  return [channel(red), channel(green), channel(blue)]
}

export const rgbToHex = (rgb: Rgb): string =>
  `#${rgb.map(channel => channel.toString(16).padStart(2, '0')).join('')}`.toUpperCase()

/** Returns the hue in degrees; null for grey and invalid colours. */
export function getHueFromHex(text: string): number | null {
  // Accepts exactly six digits, with or without "#". Short forms such as "#abc" give null.
  const digits = /^#?([\da-f]{6})$/i.exec(text.trim())?.[1]
  if (!digits) return null
  const [red, green, blue] = [0, 2, 4].map(
    start => parseInt(digits.slice(start, start + 2), 16) / 255,
  ) as [number, number, number]
  const most = Math.max(red, green, blue)
  const delta = most - Math.min(red, green, blue)
  // Must come before the divisions by `delta` below.
  if (delta === 0) return null
  // The difference can be negative: #FF0080 gives about -30, which becomes about 330.
  if (most === red) return (((green - blue) / delta) * 60 + 360) % 360
  if (most === green) return ((blue - red) / delta + 2) * 60
  return ((red - green) / delta + 4) * 60
}

/** Returns the relative luminance as defined by WCAG 2. */
export function getRelativeLuminance(rgb: Rgb): number {
  const [red, green, blue] = rgb.map(channel => {
    const share = channel / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }) as [number, number, number]
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

function getContrast(one: Rgb, other: Rgb): number {
  // The order of the arguments doesn't matter. The ratio runs from 1 for equal luminance to 21 for
  // black on white.
  const lights = [getRelativeLuminance(one), getRelativeLuminance(other)]
  return (Math.max(...lights) + 0.05) / (Math.min(...lights) + 0.05)
}

function getHueDistance(one: number, other: number): number {
  // Hues form a circle: 350 and 10 are 340 apart by subtraction, but 20 the short way round.
  const distance = Math.abs(one - other) % 360
  return Math.min(distance, 360 - distance)
}

/** Returns the hue farthest from all in `taken`, trying `base` first. */
function findFreeHue(base: number, taken: readonly number[]): number {
  if (taken.length === 0) return base
  const distanceOf = (hue: number) => Math.min(...taken.map(other => getHueDistance(hue, other)))
  let best = {hue: base, distance: distanceOf(base)}
  for (let attempt = 1; attempt < MAX_ATTEMPTS; attempt += 1) {
    const hue = (base + attempt * GOLDEN_ANGLE) % 360
    const distance = distanceOf(hue)
    // On a tie the earlier hue stays, so the base wins unless another hue is strictly farther
    // away.
    if (distance > best.distance) best = {hue, distance}
  }
  return best.hue
}

/** The mulberry32 generator: the same seed gives the same numbers on every device. */
function createSeededRandom(seed: number): () => number {
  let state = seed
  return () => {
    // `>>> 0` keeps the state an unsigned 32-bit integer.
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    // Dividing by 2 ** 32 gives a number from 0 up to, but not including, 1.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/** Returns the colours for a seed: the same on every device, and different from other workspaces' colours. */
export function computePillColors(
  seed: string,
  variant = 0,
  occupiedColors: readonly string[] = [],
): WorkspacePalette {
  const random = createSeededRandom(hashText(`${seed}:${variant}:tones`))
  const base = (hashText(seed) + variant * GOLDEN_ANGLE) % 360
  // Compares with null because hue 0, pure red, is valid but falsy. Greys and invalid colours take
  // up no hue.
  const taken = occupiedColors.map(getHueFromHex).filter(hue => hue !== null)
  const hue = findFreeHue(base, taken)

  // Changing the order of the `random()` calls changes the colours.
  const saturation = 38 + 30 * random()
  let lightness = 38 + 16 * random()
  const background = hslToRgb(
    hue,
    Math.min(100, saturation + 12 + 18 * random()),
    95 + 3 * random(),
  )
  const border = hslToRgb(hue, Math.max(18, saturation - 20 * random()), 83 + 9 * random())

  // Reads `lightness` at the time of the call, so each pass of the loop tests the darker value.
  const isReadable = () =>
    getContrast(hslToRgb(hue, saturation, lightness), background) >= READABLE_CONTRAST
  // The background is at least 95% light, so darker text raises the contrast. The limit ends the
  // loop even if the contrast isn't reached, and the last step may pass it slightly: 20.5 becomes
  // 18.5.
  while (lightness > MIN_TEXT_LIGHTNESS && !isReadable()) lightness -= 2
  return {
    color: rgbToHex(hslToRgb(hue, saturation, lightness)),
    bgColor: rgbToHex(background),
    borderColor: rgbToHex(border),
  }
}

interface NextPaletteOptions {
  seed: string
  variant: number
  occupiedColors?: readonly string[]
  /** The current palette. Each colour of the new one differs from it. */
  current?: Partial<WorkspacePalette> | null
}

export function getNextWorkspacePalette({
  seed,
  variant,
  occupiedColors,
  current,
}: NextPaletteOptions): WorkspacePalette {
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt += 1) {
    const next = computePillColors(seed, variant + attempt, occupiedColors)
    // Without a current palette each comparison is with undefined, so the first attempt is
    // returned.
    const isNew =
      next.color !== current?.color &&
      next.bgColor !== current?.bgColor &&
      next.borderColor !== current?.borderColor
    if (isNew) return next
  }
  return computePillColors(`${seed}:alternate`, variant + 1, occupiedColors)
}
