/** Returns the stub that a test has set on the window for a device API that browsers lack. */
export function getTestStub<T>(name: string): T | undefined {
  const all = (globalThis as {tandeoTestStubs?: Record<string, unknown>}).tandeoTestStubs
  return all?.[name] as T | undefined
}
