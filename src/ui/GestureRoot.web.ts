// Imported by path, because the package's index would add all gesture types to the initial bundle.
export {default as GestureRoot} from 'react-native-gesture-handler/lib/module/components/GestureHandlerRootView'
