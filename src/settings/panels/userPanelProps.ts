import type {ApiFetch, UserProfile} from '@/auth/types'

/** For the panels that show and change the user record. */
export interface UserPanelProps {
  apiFetch: ApiFetch
  user: UserProfile | null
  /** Takes the response of a request that changed the user. */
  onUserUpdated: (reply: unknown) => void
}
