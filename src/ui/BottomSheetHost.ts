/** Draws the sheets of ui/BottomSheet above all that it surrounds. */
export {BottomSheetModalProvider as BottomSheetHost} from '@gorhom/bottom-sheet'
