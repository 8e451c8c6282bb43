/** Renders all `BottomSheet`s above its children. */
export {BottomSheetModalProvider as BottomSheetHost} from '@gorhom/bottom-sheet'
