import 'react-native-gesture-handler/jestSetup'

// The package's own Jest setup doesn't mock this module, which requires a native UI runtime.
jest.mock(
  'react-native-gesture-handler/lib/module/handlers/gestures/installUIRuntimeBindings',
  () => ({installUIRuntimeBindings: () => {}}),
)

// In-memory version of the phone's storage, empty for each test file.
jest.mock('expo-sqlite/kv-store', () => ({
  SQLiteStorage: class {
    private readonly values = new Map<string, string>()
    getItemAsync = async (key: string) => this.values.get(key) ?? null
    setItemAsync = async (key: string, value: string) => void this.values.set(key, value)
    removeItemAsync = async (key: string) => this.values.delete(key)
    getAllKeysSync = () => [...this.values.keys()]
    getItemSync = (key: string) => this.values.get(key) ?? null
    setItemSync = (key: string, value: string) => void this.values.set(key, value)
    removeItemSync = (key: string) => this.values.delete(key)
  },
}))

// Web views can't run in Jest. Tests that need one simulate its messages.
jest.mock('react-native-webview', () => ({WebView: 'WebView'}))
