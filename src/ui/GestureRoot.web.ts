// The package's root would bring every kind of gesture into the first script.
export {default as GestureRoot} from 'react-native-gesture-handler/lib/module/components/GestureHandlerRootView'
