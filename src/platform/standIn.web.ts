/** What a test has put on the window to steer a facility that the browser lacks. */
export function standIn<T>(name: string): T | undefined {
  const all = (globalThis as {tandeoStandIn?: Record<string, unknown>}).tandeoStandIn
  return all?.[name] as T | undefined
}
