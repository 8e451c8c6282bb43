/** Required above all components that use gestures. */
export {GestureHandlerRootView as GestureRoot} from 'react-native-gesture-handler'
