import {type ComponentRef, useRef, useState} from 'react'
import type {View} from 'react-native'
import {type AnchorRect, measureAnchor} from '@/ui/measureAnchor'

interface OpenPicker<Name> {
  name: Name
  anchor: AnchorRect | null
  owner: unknown
}

/**
 * Stores which of an editor's pickers is open, and next to which control. Only one can be open, and it closes when
 * `owner` changes.
 */
export function useOpenPicker<Name extends string>(owner: unknown) {
  const [opened, setOpened] = useState<OpenPicker<Name> | null>(null)
  const requests = useRef(0)

  const close = () => {
    requests.current += 1
    setOpened(null)
  }
  const open = async (name: Name, control: ComponentRef<typeof View> | null) => {
    close()
    const request = requests.current
    const anchor = await measureAnchor(control)
    // Ignore this request if the user has pressed another control during the measurement.
    if (request === requests.current) setOpened({name, anchor, owner})
  }
  return {opened: opened?.owner === owner ? opened : null, open, close}
}
