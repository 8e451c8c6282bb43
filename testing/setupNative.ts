import 'react-native-gesture-handler/jestSetup'

// Its own setup forgets this one: there is no second runtime to bind the gestures to.
jest.mock(
  'react-native-gesture-handler/lib/module/handlers/gestures/installUIRuntimeBindings',
  () => ({installUIRuntimeBindings: () => {}}),
)

// The phone's storage, kept in memory; each test file starts with an empty one.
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

// A page has no place to run in; a test that needs one speaks for it.
jest.mock('react-native-webview', () => ({WebView: 'WebView'}))
