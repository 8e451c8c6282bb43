import {useEffect, useState} from 'react'

interface EditorProps {
  visible: boolean
  onClose: () => void
}

/**
 * Returns the props to render an editor with: the last visible ones during its closing animation, and null if it was
 * never opened.
 */
export function useLastVisibleProps<Props extends EditorProps>(props: Props): Props | null {
  const {visible, onClose} = props
  const [shown, setShown] = useState(props)
  if (visible && shown !== props) setShown(props)

  // Editors that are never opened don't render at all. An opened one first renders hidden, so that its opening
  // animation runs.
  const [isReady, setIsReady] = useState(false)
  useEffect(() => {
    if (visible) setIsReady(true)
  }, [visible])
  if (!visible && !isReady) return null

  // The parent may already have removed the record while the editor's closing animation is running.
  return {...shown, visible: visible && isReady, onClose}
}
