import {
  type CalendarEventItem,
  isImportedGoogleCalendarEvent,
  isPlaceholderEvent,
} from '@/data/calendar/items'
import {type CalendarEvent, EventType} from '@/data/types'
import {hexToRgb} from '@/ui/theme/hexColors'
import type {ThemePalette} from '@/ui/theme/palettes'

/** Density, colours and swipe actions of event cards. */

/** How much content fits into the card. */
export type CardDensity = 'chip' | 'compact' | 'balanced' | 'expanded'

export function getCardDensity(height: number | null): CardDensity {
  if (height === null) return 'balanced'
  if (height < 32) return 'chip'
  if (height < 40) return 'compact'
  return height < 56 ? 'balanced' : 'expanded'
}

export const DEFAULT_EVENT_COLOR = '#C78A3B'

/** Theme colours for the most common project colours. */
const SURFACE_TONES: Readonly<Record<string, keyof ThemePalette>> = {
  '#3B82F6': 'blueSoft',
  '#8B5CF6': 'violetSoft',
  '#C78A3B': 'amberSoft',
  '#C99A5A': 'amberSoft',
  '#F59E0B': 'amberSoft',
  '#9CA3AF': 'cream',
  '#6B7280': 'cream',
  '#22A06B': 'greenSoft',
  '#7FA978': 'greenSoft',
  '#2F9E7E': 'greenSoft',
}

/**
 * Mixes a share of the colour into the background. Returns null if one of them isn't a hex colour.
 */
export function mixColor(background: string, color: string, share: number): string | null {
  const [base, tint] = [hexToRgb(background), hexToRgb(color)]
  if (!base || !tint) return null
  const mixed = base.map((channel, at) => Math.round(channel - (channel - tint[at]!) * share))
  return `rgb(${mixed.join(', ')})`
}

export function getCardSurface(color: string, isPast: boolean, theme: ThemePalette) {
  const tone = SURFACE_TONES[color.trim().toUpperCase()]
  const mixed = (share: number) => mixColor(theme.background, color, share)
  if (isPast) {
    return {backgroundColor: mixed(0.06) ?? theme.surface, borderColor: theme.border, opacity: 0.64}
  }
  return {
    backgroundColor: tone ? theme[tone] : (mixed(0.1) ?? theme.surface),
    borderColor: mixed(0.34) ?? theme.border,
  }
}

export interface EventHandlers {
  onPrepareEvent?: (event: CalendarEvent) => void
  onOpenEventNote?: (event: CalendarEvent) => void
  onDeleteEvent?: (event: CalendarEvent) => void
}

/**
 * Returns the card's swipe actions. Only future calls can be prepared, and events imported from
 * Google can't be deleted.
 */
export function getCardActions(item: CalendarEventItem, handlers: EventHandlers, now: number) {
  const {raw: event, startAt, date} = item
  const {onPrepareEvent, onOpenEventNote, onDeleteEvent} = handlers
  const bind = (handler: ((event: CalendarEvent) => void) | undefined, applies: boolean) =>
    handler && applies ? () => handler(event) : undefined
  const isReal = !isPlaceholderEvent(event)
  const isCallAhead = event.type === EventType.Call && (startAt ?? date).getTime() > now
  return {
    onPrepare: bind(onPrepareEvent, isReal && isCallAhead),
    onNote: bind(onOpenEventNote, isReal),
    onDelete: bind(onDeleteEvent, !isImportedGoogleCalendarEvent(event)),
  }
}
