import {useBottomSheetScrollableCreator} from '@gorhom/bottom-sheet'

/** Returns the `renderScrollComponent` for a virtualized list inside a `BottomSheet`. */
export const useSheetScrollRenderer = () => useBottomSheetScrollableCreator()
