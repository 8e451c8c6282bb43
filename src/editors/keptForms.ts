import {isSomebodySignedIn} from '@/auth/AuthProvider'

/** What somebody had typed, and the form as it was before. */
interface KeptForm<Form> {
  form: Form
  filled: Form
}

/**
 * Forms that went from the screen with their session, which may be ended from another device at any moment.
 * Each waits for its own account to open it again, as long as the app runs.
 */
const kept = new Map<string, KeptForm<unknown>>()

const placeOf = (userId: string, key: string) => `${userId}:${key}`

export const findKeptForm = <Form>(userId: string, key: string) =>
  kept.get(placeOf(userId, key)) as KeptForm<Form> | undefined

/**
 * Call this when the form stands on the screen, and what it returns when it goes. Whoever leaves it while
 * signed in has been asked, and has given it up.
 */
export function holdForm(userId: string, key: string, read: () => KeptForm<unknown> | null) {
  kept.delete(placeOf(userId, key))
  const isSignedIn = isSomebodySignedIn()
  return () => {
    const form = isSignedIn && !isSomebodySignedIn() ? read() : null
    if (form) kept.set(placeOf(userId, key), form)
  }
}
