import type {BottomSheetModal} from '@gorhom/bottom-sheet'
import {type RefObject, useEffect, useState} from 'react'
import {createSheetPresenter, type SheetPresenterEvents} from './sheetPresenter'
import {useLatestFunctions} from './useLatestFunctions'

/** Creates the sheet's presenter, which always calls the latest callbacks. */
export function useSheetPresenter(
  modal: RefObject<BottomSheetModal | null>,
  setPresent: (isPresent: boolean) => void,
  callbacks: Pick<SheetPresenterEvents, 'onClose' | 'onDismissed' | 'isLocked'>,
) {
  const events = useLatestFunctions(callbacks)
  const [presenter] = useState(() =>
    createSheetPresenter({
      ...events,
      modal: () =>
        modal.current && {
          present: () => {
            setPresent(true)
            modal.current?.present()
          },
          dismiss: () => modal.current?.dismiss(),
        },
      nextFrame: callback => {
        const frame = requestAnimationFrame(callback)
        return () => cancelAnimationFrame(frame)
      },
    }),
  )
  useEffect(() => () => presenter.dispose(), [presenter])
  return presenter
}
