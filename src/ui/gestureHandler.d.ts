/** react-native-gesture-handler has no types for its web modules. */
declare module 'react-native-gesture-handler/lib/module/web/handlers/GestureHandler' {
  export default class GestureHandler {
    _touchAction?: string
    resetConfig(): void
  }
}

declare module 'react-native-gesture-handler/lib/module/components/GestureHandlerRootView' {
  export {GestureHandlerRootView as default} from 'react-native-gesture-handler'
}
