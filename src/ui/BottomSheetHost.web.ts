// Imported by path, because the package's index would add all of its code to the initial bundle.
export {default as BottomSheetHost} from '@gorhom/bottom-sheet/lib/module/components/bottomSheetModalProvider'
