import {useRef, useState} from 'react'
import type {PinSetupMode} from '../types'
import {type PinFormEvent, type PinFormRequest, createPinForm, pinFormReducer} from './pinEntry'
import {playPinHaptic} from './playPinHaptic'

interface PinFormOperations {
  mode: PinSetupMode
  onSetPin: (pin: string, currentPin?: string) => Promise<void>
  onDismiss: () => Promise<void>
}

export function usePinForm({mode, onSetPin, onDismiss}: PinFormOperations) {
  const [form, setForm] = useState(() => createPinForm(mode))
  // Two digits may be typed before the next render, so events are applied to the latest state.
  const latest = useRef(form)

  function send(event: PinFormEvent) {
    const before = latest.current
    const form = pinFormReducer(before, event)
    if (form === before) return
    latest.current = form
    setForm(form)
    if (event.type === 'digit' || event.type === 'delete') playPinHaptic('key')
    if (form.error === 'mismatch' && before.error !== 'mismatch') playPinHaptic('error')
    if (form.request && !before.request) void runRequest(form.request)
  }

  async function runRequest(request: PinFormRequest) {
    const isPin = request !== 'dismissal'
    try {
      await (isPin ? onSetPin(request.pin, request.currentPin) : onDismiss())
      if (isPin) playPinHaptic('success')
      send({type: 'done'})
    } catch (error) {
      if (isPin) playPinHaptic('error')
      send({type: 'failed', message: error instanceof Error ? error.message : ''})
    }
  }

  return {form, send}
}
