import {useEffect, useEffectEvent, useMemo, useRef, useState} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {analytics} from '@/platform/analytics/analytics'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {
  type BookingConfirmation,
  type BookingLink,
  type BookingSlot,
  createPublicBooking,
  getBookingErrorMessage,
  getPublicBookingAvailability,
  getPublicBookingLink,
  isBookingConflict,
} from './api'
import {getDateOptions, getTimeZone, getDayRange} from './bookingTime'
import {bookingCopy} from './copy'

interface BookingGuest {
  name: string
  email: string
  comment: string
}

interface LoadedSlots {
  /** The day of these slots. Differs from the selected day while its slots are loading. */
  day: string
  slots: readonly BookingSlot[]
}

interface Booked {
  slot: BookingSlot
  confirmation: BookingConfirmation
}

function useLink(apiUrl: string, slug: string | undefined) {
  const [link, setLink] = useState<BookingLink | null>(null)
  const [isLoading, setLoading] = useState(true)
  const [error, setError] = useState<string | null>(null)
  const latest = useRef(0)

  async function load() {
    const number = ++latest.current
    const isLatest = () => number === latest.current
    setLoading(Boolean(slug))
    setError(slug ? null : bookingCopy.linkMissing)
    if (!slug) return
    try {
      const loaded = await getPublicBookingLink(apiUrl, slug)
      if (isLatest()) setLink(loaded)
    } catch (failure) {
      if (!isLatest()) return
      setLink(null)
      setError(getBookingErrorMessage(failure, bookingCopy.openFailed))
    } finally {
      if (isLatest()) setLoading(false)
    }
  }
  const open = useEffectEvent(() => void load())
  useEffect(() => open(), [apiUrl, slug])
  return {link, isLoading, error, load}
}

function useFreeTimes(apiUrl: string, slug: string | undefined, zone: string, day: string) {
  const [times, setTimes] = useState<LoadedSlots>({day: '', slots: []})
  const [isLoading, setLoading] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const latest = useRef(0)

  /** Loads the selected day. Responses for previously selected days are ignored. */
  const load = useLatestCallback(async () => {
    if (!slug) return
    const number = ++latest.current
    const isLatest = () => number === latest.current
    setLoading(true)
    setError(null)
    try {
      const {from, to} = getDayRange(day, zone)
      const slots = await getPublicBookingAvailability(apiUrl, slug, from, to)
      if (isLatest()) setTimes({day, slots})
    } catch (failure) {
      if (!isLatest()) return
      setTimes({day, slots: []})
      setError(getBookingErrorMessage(failure, bookingCopy.slotsLoadFailed))
    } finally {
      if (isLatest()) setLoading(false)
    }
  })
  return {slots: times.slots, isOfDay: times.day === day, isLoading, error, load}
}

/** Returns the first validation error, or null. */
function validateGuest({name, email}: BookingGuest): string | null {
  if (!name) return bookingCopy.guestNameRequired
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) return bookingCopy.guestEmailInvalid
  return null
}

/** State and actions of the public booking page. No sign-in required. */
export function usePublicBooking(slug: string | undefined) {
  const {apiUrl} = useAuth()
  const {link, ...linkLoad} = useLink(apiUrl, slug)
  const zone = getTimeZone(link?.timezone)
  const days = useMemo(() => getDateOptions(zone), [zone])
  const [chosenDay, setChosenDay] = useState(() => new Date().toISOString().slice(0, 10))
  const day = days.includes(chosenDay) ? chosenDay : days[0]!
  const {load: loadTimes, ...times} = useFreeTimes(apiUrl, slug, zone, day)

  const [slot, setSlot] = useState<BookingSlot | null>(null)
  const [guest, setGuest] = useState<BookingGuest>({name: '', email: '', comment: ''})
  const [message, setMessage] = useState<string | null>(null)
  const {isBusy: isSubmitting, run: runOnce} = useSingleFlight()
  const [booked, setBooked] = useState<Booked | null>(null)

  const beginDay = useEffectEvent(() => {
    setSlot(null)
    setBooked(null)
    if (link?.status === 'active') void loadTimes()
  })
  useEffect(() => beginDay(), [link, day, apiUrl, slug])

  const analyticsProperties = {booking_type: link?.type ?? 'unknown'}

  async function submit() {
    const {name, email, comment} = {
      name: guest.name.trim(),
      email: guest.email.trim(),
      comment: guest.comment.trim(),
    }
    if (!slot) return setMessage(bookingCopy.pickSlotFirst)
    if (!slug) return setMessage(bookingCopy.linkUnavailable)
    const problem = validateGuest({name, email, comment})
    if (problem) return setMessage(problem)

    setMessage(null)
    analytics.capture('booking confirmation started', analyticsProperties)
    try {
      const confirmation = await createPublicBooking(apiUrl, slug, {
        startsAt: slot.startAt,
        guest: {name, email, ...(comment && {comment})},
      })
      setBooked({slot, confirmation})
      analytics.capture('booking confirmed', analyticsProperties)
    } catch (failure) {
      const isTaken = isBookingConflict(failure)
      if (isTaken) {
        setSlot(null)
        setMessage(bookingCopy.slotTaken)
        await loadTimes()
      } else setMessage(getBookingErrorMessage(failure, bookingCopy.confirmFailed))
      analytics.capture('booking confirmation failed', {
        ...analyticsProperties,
        reason: isTaken ? 'slot_conflict' : 'request_error',
      })
    }
  }

  return {
    link,
    linkLoad,
    days,
    day,
    times,
    slot,
    guest,
    message,
    isSubmitting,
    booked,
    loadTimes: () => void loadTimes(),
    chooseDay: (next: string) => {
      setChosenDay(next)
      setMessage(null)
    },
    chooseSlot: (next: BookingSlot) => {
      setSlot(next)
      setMessage(null)
      setBooked(null)
      analytics.capture('booking slot selected', analyticsProperties)
    },
    editGuest: (changes: Partial<BookingGuest>) => {
      setGuest(known => ({...known, ...changes}))
      setMessage(null)
    },
    submit: () => void runOnce(submit),
  }
}

export type PublicBookingModel = ReturnType<typeof usePublicBooking>
