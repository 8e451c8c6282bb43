/** What a test has put on the window to steer a facility that the browser lacks. */
export function getTestStub<T>(name: string): T | undefined {
  const all = (globalThis as {tandeoTestStubs?: Record<string, unknown>}).tandeoTestStubs
  return all?.[name] as T | undefined
}
