/** Browsers avoid the keyboard themselves, and the package's text field throws there on blur. */
export {TextInput as BottomSheetTextInput} from './Text'
