// The package's root would bring the sheets themselves into the first script.
export {default as BottomSheetHost} from '@gorhom/bottom-sheet/lib/module/components/bottomSheetModalProvider'
