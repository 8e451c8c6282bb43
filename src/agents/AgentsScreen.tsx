import {useLocalSearchParams, useRouter} from 'expo-router'
import {SafeAreaView} from 'react-native-safe-area-context'
import {firstRouteParam} from '@/platform/routeParameter'
import {AgentsPanel} from './AgentsPanel'

export function AgentsScreen() {
  const router = useRouter()
  const {highlight} = useLocalSearchParams()
  const openForm = (path: '/agents/new' | `/agents/${string}`) => {
    // Remove the param, so that the same agent can be highlighted again after it was saved.
    router.setParams({highlight: undefined})
    router.push(path)
  }
  return (
    <SafeAreaView edges={['left', 'right']} style={{flex: 1}}>
      <AgentsPanel
        highlightedId={firstRouteParam(highlight)}
        onClose={() => router.replace('/(tabs)/tasks')}
        onCreate={() => openForm('/agents/new')}
        onOpenAgent={({id}) => openForm(`/agents/${encodeURIComponent(id)}`)}
      />
    </SafeAreaView>
  )
}
