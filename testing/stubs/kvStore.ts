/** In-memory version of the phone's storage. */
export class SQLiteStorage {
  readonly values = new Map<string, string>()
  getAllKeysSync = () => [...this.values.keys()]
  getItemSync = (key: string) => this.values.get(key) ?? null
  setItemSync = (key: string, value: string) => void this.values.set(key, value)
  removeItemSync = (key: string) => this.values.delete(key)
  getItemAsync = async (key: string) => this.getItemSync(key)
  setItemAsync = async (key: string, value: string) => this.setItemSync(key, value)
  removeItemAsync = async (key: string) => this.removeItemSync(key)
}
