import {useLocalSearchParams, useRouter} from 'expo-router'
import {SafeAreaView} from 'react-native-safe-area-context'
import {firstValue} from '@/platform/routeParameter'
import {AgentsPanel} from './AgentsPanel'

export function AgentsScreen() {
  const router = useRouter()
  const {highlight} = useLocalSearchParams()
  return (
    <SafeAreaView edges={['left', 'right']} style={{flex: 1}}>
      <AgentsPanel
        highlightedId={firstValue(highlight)}
        onClose={() => router.replace('/(tabs)/tasks')}
        onCreate={() => router.push('/agents/new')}
        onOpenAgent={({id}) => router.push(`/agents/${encodeURIComponent(id)}`)}
      />
    </SafeAreaView>
  )
}
