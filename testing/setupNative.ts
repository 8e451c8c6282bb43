import {configure} from '@testing-library/react-native/dist/config'
import 'react-native-gesture-handler/jestSetup'

// The default of one second is too short on a busy machine. The whole library would slow down the tests of pure
// functions.
configure({asyncUtilTimeout: 40_000})

// The package's own Jest setup doesn't mock this module, which requires a native UI runtime.
jest.mock(
  'react-native-gesture-handler/lib/module/handlers/gestures/installUIRuntimeBindings',
  () => ({installUIRuntimeBindings: () => {}}),
)

// In-memory version of the phone's storage, empty for each test file.
jest.mock('expo-sqlite/kv-store', () => jest.requireActual<object>('./stubs/kvStore'))

// Web views can't run in Jest. Tests that need one simulate its messages.
jest.mock('react-native-webview', () => ({WebView: 'WebView'}))
