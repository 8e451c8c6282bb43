import {useEffect, useEffectEvent, useState} from 'react'
import {sendOnce} from '@/auth/api/sendOnce'
import type {ApiFetch} from '@/auth/types'
import {objectOrEmpty, plainText, readEach} from '@/data/replyFields'

export interface ActiveSession {
  id: string
  deviceName: string
  browser: string
  lastSeenAt: string
  ip: string
  /** Set for the session of this device. */
  isCurrent: boolean
}

function readSession(value: unknown): ActiveSession | null {
  const {id, deviceName, browser, lastSeenAt, ip, isCurrent} = objectOrEmpty(value)
  if (typeof id !== 'string') return null
  return {
    id,
    deviceName: plainText(deviceName),
    browser: plainText(browser),
    lastSeenAt: plainText(lastSeenAt),
    ip: plainText(ip),
    isCurrent: isCurrent === true,
  }
}

const readSessions = async (apiFetch: ApiFetch) =>
  readEach(await apiFetch('/auth/sessions'), readSession)

/** Loads and ends the account's sessions. If a load fails, the previous list remains. */
export function useActiveSessions(apiFetch: ApiFetch) {
  const [sessions, setSessions] = useState<ActiveSession[]>([])
  const [isLoading, setLoading] = useState(true)
  const [hasFailed, setFailed] = useState(false)
  const [endingId, setEndingId] = useState<string | null>(null)

  async function loadSessions() {
    setLoading(true)
    setFailed(false)
    try {
      setSessions(await readSessions(apiFetch))
    } catch {
      setFailed(true)
    }
    setLoading(false)
  }
  const loadFirst = useEffectEvent(loadSessions)
  useEffect(() => void loadFirst(), [])

  /** Rejects if the session could not be ended. */
  async function endSession(id: string) {
    const send = sendOnce(apiFetch, {
      async findResult(read) {
        const reply = await read('/auth/sessions')
        if (!Array.isArray(reply)) throw new TypeError('The reply holds no list')
        return readEach(reply, readSession).every(session => session.id !== id)
      },
    })
    setEndingId(id)
    try {
      await send(`/auth/sessions/${encodeURIComponent(id)}`, {method: 'DELETE'})
      await loadSessions()
    } finally {
      setEndingId(null)
    }
  }

  return {sessions, isLoading, hasFailed, endingId, loadSessions, endSession}
}
