import {useEffect, useEffectEvent, useRef, useState} from 'react'
import {useApiFetchWithTimeout} from '@/auth/useApiFetchWithTimeout'
import type {UnansweredWrites} from '@/auth/api/sendOnce'
import {analytics} from '@/platform/analytics/analytics'
import {clipboard} from '@/platform/clipboard'
import {shareText} from '@/platform/share'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {
  type BookingLink,
  type BookingLinkDuration,
  type BookingLinkMode,
  type BookingLinkType,
  createBookingLinkOnce,
  deactivateBookingLink,
  getBookingErrorMessage,
  getBookingLinkPublicUrl,
  listBookingLinks,
} from './api'
import {bookingCopy} from './copy'

interface BookingLinkForm {
  title: string
  description: string
  mode: BookingLinkMode
  type: BookingLinkType
  duration: BookingLinkDuration
}

const EMPTY_FORM: BookingLinkForm = {
  title: '',
  description: '',
  mode: 'reusable',
  type: 'event',
  duration: 30,
}

const getAnalyticsProperties = ({mode, type}: Pick<BookingLink, 'mode' | 'type'>) => ({mode, type})

/** State and actions of the booking links sheet. */
export function useBookingLinks(visible: boolean) {
  const apiFetch = useApiFetchWithTimeout()
  const [links, setLinks] = useState<readonly BookingLink[]>([])
  const [isLoading, setLoading] = useState(false)
  const {isBusy: isCreating, run: runOnce} = useSingleFlight()
  const [disablingId, setDisablingId] = useState<string | null>(null)
  const [errorText, setErrorText] = useState<string | null>(null)
  const [noticeText, setNoticeText] = useState<string | null>(null)
  const [form, setForm] = useState(EMPTY_FORM)
  const latestLoad = useRef(0)
  const changeCount = useRef(0)
  const [unansweredWrites] = useState<UnansweredWrites>(() => new Map())

  const clearTexts = () => {
    setErrorText(null)
    setNoticeText(null)
  }

  async function load() {
    const number = ++latestLoad.current
    const isLatest = () => number === latestLoad.current
    const changesBefore = changeCount.current
    setLoading(true)
    setErrorText(null)
    try {
      const loaded = await listBookingLinks(apiFetch)
      if (!isLatest()) return
      // A link was created or disabled during the request, so the response may be stale. Load
      // again.
      if (changesBefore === changeCount.current) setLinks(loaded)
      else void load()
    } catch (error) {
      if (isLatest()) setErrorText(getBookingErrorMessage(error, bookingCopy.loadFailed))
    } finally {
      if (isLatest()) setLoading(false)
    }
  }

  function change(next: (links: readonly BookingLink[]) => BookingLink[]) {
    changeCount.current += 1
    setLinks(next)
  }

  const open = useEffectEvent(() => void load())
  useEffect(() => {
    if (visible) open()
  }, [visible, apiFetch])

  async function create() {
    if (!form.title.trim()) {
      setErrorText(bookingCopy.titleRequired)
      return
    }
    const {duration: durationMinutes, ...fields} = form
    const analyticsProperties = {...getAnalyticsProperties(form), duration_minutes: durationMinutes}
    clearTexts()
    analytics.capture('booking link creation started', analyticsProperties)
    try {
      const link = await createBookingLinkOnce(
        apiFetch,
        {...fields, durationMinutes},
        {known: links, unansweredWrites},
      )
      if (link) change(known => [link, ...known.filter(({id}) => id !== link.id)])
      else void load()
      setForm(EMPTY_FORM)
      setNoticeText(bookingCopy.created)
      analytics.capture('booking link created', {
        ...getAnalyticsProperties(link ?? form),
        duration_minutes: link?.durationMinutes ?? durationMinutes,
      })
    } catch (error) {
      analytics.capture('booking link creation failed', analyticsProperties)
      setErrorText(getBookingErrorMessage(error, bookingCopy.createFailed))
    }
  }

  async function deactivate(link: BookingLink) {
    setDisablingId(link.id)
    clearTexts()
    try {
      const disabled = await deactivateBookingLink(apiFetch, link)
      change(known => known.map(other => (other.id === link.id ? disabled : other)))
      setNoticeText(bookingCopy.deactivated)
      analytics.capture('booking link deactivated', getAnalyticsProperties(link))
    } catch (error) {
      analytics.capture('booking link deactivation failed', getAnalyticsProperties(link))
      setErrorText(getBookingErrorMessage(error, bookingCopy.deactivateFailed))
    } finally {
      setDisablingId(id => (id === link.id ? null : id))
    }
  }

  async function copy(link: BookingLink) {
    clearTexts()
    try {
      await clipboard.setText(getBookingLinkPublicUrl(link))
      setNoticeText(bookingCopy.copied)
      analytics.capture('booking link copied', getAnalyticsProperties(link))
    } catch (error) {
      setErrorText(getBookingErrorMessage(error, bookingCopy.copyFailed))
    }
  }

  async function share(link: BookingLink) {
    clearTexts()
    try {
      await shareText({title: link.title, message: getBookingLinkPublicUrl(link)})
      setNoticeText(bookingCopy.shareOpened)
      analytics.capture('booking link shared', getAnalyticsProperties(link))
    } catch (error) {
      // The user closed the share menu.
      if (error instanceof Error && /cancel|dismiss/i.test(error.message)) return
      setErrorText(getBookingErrorMessage(error, bookingCopy.shareFailed))
    }
  }

  return {
    links,
    isLoading,
    isCreating,
    disablingId,
    errorText,
    noticeText,
    form,
    edit: (changes: Partial<BookingLinkForm>) => setForm(known => ({...known, ...changes})),
    load,
    create: () => runOnce(create),
    deactivate,
    copy,
    share,
  }
}

export type BookingLinksModel = ReturnType<typeof useBookingLinks>
