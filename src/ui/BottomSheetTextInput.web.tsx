/** The browser itself makes room for its keyboard, and the package's field fails there when it is left. */
export {TextInput as BottomSheetTextInput} from './Text'
