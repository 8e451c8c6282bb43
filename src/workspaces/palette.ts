import {hashText} from '@/data/model/hashText'
import type {Workspace} from '@/data/types'

export type WorkspacePalette = Required<Pick<Workspace, 'color' | 'bgColor' | 'borderColor'>>

type Rgb = readonly [number, number, number]

/** In degrees. Consecutive turns never come close to each other. */
const GOLDEN_ANGLE = 137.507764
const TRIES = 36
const READABLE_CONTRAST = 4.5
const DARKEST_TEXT = 20

export function hslToRgb(hue: number, saturation: number, lightness: number): Rgb {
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

/** None for grey, and for what is no colour with six digits. */
export function getHueFromHex(text: string): number | null {
  const digits = /^#?([\da-f]{6})$/i.exec(text.trim())?.[1]
  if (!digits) return null
  const [red, green, blue] = [0, 2, 4].map(
    start => parseInt(digits.slice(start, start + 2), 16) / 255,
  ) as [number, number, number]
  const most = Math.max(red, green, blue)
  const delta = most - Math.min(red, green, blue)
  if (delta === 0) return null
  if (most === red) return (((green - blue) / delta) * 60 + 360) % 360
  if (most === green) return ((blue - red) / delta + 2) * 60
  return ((red - green) / delta + 4) * 60
}

/** By WCAG 2. */
export function getRelativeLuminance(rgb: Rgb): number {
  const [red, green, blue] = rgb.map(channel => {
    const share = channel / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  }) as [number, number, number]
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

function getContrast(one: Rgb, other: Rgb): number {
  const lights = [getRelativeLuminance(one), getRelativeLuminance(other)]
  return (Math.max(...lights) + 0.05) / (Math.min(...lights) + 0.05)
}

function getHueDistance(one: number, other: number): number {
  const distance = Math.abs(one - other) % 360
  return Math.min(distance, 360 - distance)
}

/** The first hue from `base` on that is farthest from all that are taken. */
function findFreeHue(base: number, taken: readonly number[]): number {
  if (taken.length === 0) return base
  const distanceOf = (hue: number) => Math.min(...taken.map(other => getHueDistance(hue, other)))
  let found = {hue: base, distance: distanceOf(base)}
  for (let turn = 1; turn < TRIES; turn += 1) {
    const hue = (base + turn * GOLDEN_ANGLE) % 360
    const distance = distanceOf(hue)
    if (distance > found.distance) found = {hue, distance}
  }
  return found.hue
}

/** The published mulberry32: the same seed gives the same numbers on every device. */
function createSeededRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/** The same colours for the same seed everywhere, away from those that other projects have. */
export function computePillColors(
  seed: string,
  variant = 0,
  occupiedColors: readonly string[] = [],
): WorkspacePalette {
  const draw = createSeededRandom(hashText(`${seed}:${variant}:tones`))
  const base = (hashText(seed) + variant * GOLDEN_ANGLE) % 360
  const taken = occupiedColors.map(getHueFromHex).filter(hue => hue !== null)
  const hue = findFreeHue(base, taken)

  // The order of the draws is part of the result.
  const saturation = 38 + 30 * draw()
  let lightness = 38 + 16 * draw()
  const background = hslToRgb(hue, Math.min(100, saturation + 12 + 18 * draw()), 95 + 3 * draw())
  const border = hslToRgb(hue, Math.max(18, saturation - 20 * draw()), 83 + 9 * draw())

  const isReadable = () =>
    getContrast(hslToRgb(hue, saturation, lightness), background) >= READABLE_CONTRAST
  while (lightness > DARKEST_TEXT && !isReadable()) lightness -= 2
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
  /** What is shown now; every colour has to change. */
  current?: Partial<WorkspacePalette> | null
}

export function getNextWorkspacePalette({
  seed,
  variant,
  occupiedColors,
  current,
}: NextPaletteOptions): WorkspacePalette {
  for (let turn = 0; turn < TRIES; turn += 1) {
    const next = computePillColors(seed, variant + turn, occupiedColors)
    const isNew =
      next.color !== current?.color &&
      next.bgColor !== current?.bgColor &&
      next.borderColor !== current?.borderColor
    if (isNew) return next
  }
  return computePillColors(`${seed}:alternate`, variant + 1, occupiedColors)
}
