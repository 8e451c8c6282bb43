import {useEffect, useState} from 'react'

interface EditorProps {
  visible: boolean
  onClose: () => void
}

/** The properties with which an editor is drawn; null while there is nothing of it to be seen. */
export function useLastVisibleProps<Props extends EditorProps>(props: Props): Props | null {
  const {visible, onClose} = props
  const [shown, setShown] = useState(props)
  if (visible && shown !== props) setShown(props)

  // Many hosts hold an editor that is never opened. One that is starts hidden, so that it can rise.
  const [isReady, setIsReady] = useState(false)
  useEffect(() => {
    if (visible) setIsReady(true)
  }, [visible])
  if (!visible && !isReady) return null

  // The host may have dropped the record already while the editor still leaves the screen.
  return {...shown, visible: visible && isReady, onClose}
}
