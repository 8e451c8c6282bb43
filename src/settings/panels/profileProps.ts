import type {ApiFetch, UserProfile} from '@/auth/types'

export interface ProfilePanelProps {
  apiFetch: ApiFetch
  user: UserProfile | null
  onUserUpdated: (reply: unknown) => void
}
