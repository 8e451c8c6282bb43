import type {ApiFetch, UserProfile} from '@/auth/types'

export interface ProfilePanelProps {
  apiFetch: ApiFetch
  user: UserProfile | null
  onUserUpdated: (user: UserProfile) => void
}
