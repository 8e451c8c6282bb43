import {Tabs} from 'expo-router'
import {useAuth} from '@/auth/AuthProvider'

export function TabLayout() {
  const {isAuthenticated, isBootstrapping} = useAuth()
  if (isBootstrapping || !isAuthenticated) return null
  return (
    <Tabs screenOptions={{headerShown: false}}>
      <Tabs.Screen name="index" />
      <Tabs.Screen name="ai" />
      <Tabs.Screen name="tasks" />
      <Tabs.Screen name="agents" options={{href: null}} />
      <Tabs.Screen name="calendar" />
      <Tabs.Screen name="notes" />
      <Tabs.Screen name="workspaces" />
    </Tabs>
  )
}
