import {useBottomSheetScrollableCreator} from '@gorhom/bottom-sheet'

/** What a windowed list inside a `BottomSheet` scrolls in, as its `renderScrollComponent`. */
export const useSheetListScroll = () => useBottomSheetScrollableCreator()
