import {useRouter, useSegments} from 'expo-router'
import {
  type ComponentType,
  createElement,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from 'react'
import {StyleSheet, View} from 'react-native'
import {localizedCopy} from '@/i18n/localizedCopy'
import {showAlert} from '@/platform/alerts'
import {EmptyState} from './kit/EmptyState'
import {PrimaryButton} from './kit/PrimaryButton'
import {TabLoadingState} from './loaders/TabLoadingState'

const copy = localizedCopy({
  ru: {
    title: 'Не удалось загрузить',
    text: 'Проверьте подключение и попробуйте ещё раз.',
    retry: 'Попробовать ещё раз',
    back: 'Назад',
    cancel: 'Отмена',
  },
  en: {
    title: 'Could not load',
    text: 'Check the connection and try again.',
    retry: 'Try again',
    back: 'Back',
    cancel: 'Cancel',
  },
  es: {
    title: 'No se pudo cargar',
    text: 'Comprueba la conexión e inténtalo de nuevo.',
    retry: 'Intentar de nuevo',
    back: 'Volver',
    cancel: 'Cancelar',
  },
})

interface LazyModule {
  subscribe: (listener: () => void) => () => void
  get: () => ComponentType<object> | null
  load: () => Promise<void>
}

const lazyModules: LazyModule[] = []
const lazyModuleOf = new WeakMap<object, LazyModule>()

function createLazyModule(read: () => Promise<ComponentType<object>>): LazyModule {
  let component: ComponentType<object> | null = null
  let loading: Promise<void> | null = null
  const listeners = new Set<() => void>()
  const part: LazyModule = {
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    get: () => component,
    load() {
      loading ??= read().then(
        loaded => {
          component = loaded
          for (const listener of listeners) listener()
        },
        (error: unknown) => {
          loading = null
          throw error
        },
      )
      return loading
    },
  }
  lazyModules.push(part)
  return part
}

/** Loads everything that waits to be needed, so that it also opens without a connection later. */
export async function preloadAllComponents(pause: () => Promise<void>): Promise<void> {
  for (const part of lazyModules) {
    await pause()
    // What fails now is loaded when it is needed, and says so if it fails again.
    await part.load().catch(() => {})
  }
}

/** For a screen that is drawn as soon as all else is there: else it would show a loader first. */
export const preloadComponent = (screen: object) =>
  void lazyModuleOf
    .get(screen)
    ?.load()
    .catch(() => {})

/** A failure counts until somebody tries again or no longer wants the part. */
function useLoading(part: LazyModule, isWanted: boolean) {
  const [hasFailed, setHasFailed] = useState(false)
  if (hasFailed && !isWanted) setHasFailed(false)
  const isDue = isWanted && !hasFailed
  useEffect(() => {
    if (!isDue || part.get()) return
    let isCurrent = true
    part.load().catch(() => {
      if (isCurrent) setHasFailed(true)
    })
    return () => void (isCurrent = false)
  }, [part, isDue])
  return {hasFailed, retry: () => setHasFailed(false)}
}

type Props = Record<string, unknown>

/** How the owner of a sheet says that it is closed; one that says nothing draws it only while it is open. */
const closedBy = (props: Props): Props =>
  'visible' in props ? {visible: false} : 'open' in props ? {open: false} : {}

const isClosed = (props: Props, closed: Props) =>
  Object.keys(closed).length > 0 &&
  Object.entries(closed).every(([name, value]) => props[name] === value)

interface SheetPartProps {
  part: LazyModule
  closed: Props
  sheet: Props & {
    onClose?: () => void
    onOpenChange?: (open: boolean) => void
    onDismiss?: () => void
  }
}

/** Nothing can be seen of a sheet that can't be loaded, so an alert tells it. */
function LazySheet({part, closed, sheet}: SheetPartProps) {
  const Sheet = useSyncExternalStore(part.subscribe, part.get, part.get)
  const isWanted = !isClosed(sheet, closed)
  const {hasFailed, retry} = useLoading(part, isWanted)
  const showLoadError = useEffectEvent(() => {
    const close = () => {
      sheet.onClose?.()
      sheet.onOpenChange?.(false)
      sheet.onDismiss?.()
    }
    showAlert(
      copy.title,
      copy.text,
      [
        {text: copy.cancel, style: 'cancel', onPress: close},
        {text: copy.retry, onPress: retry},
      ],
      {cancelable: true, onDismiss: close},
    )
  })
  useEffect(() => {
    if (hasFailed) showLoadError()
  }, [hasFailed])

  // It comes closed and opens then, as one that was always there: else it would not rise.
  const [isThere, setThere] = useState(false)
  const isDue = Sheet !== null && isWanted
  useLayoutEffect(() => {
    if (isDue) setThere(true)
  }, [isDue])
  if (!Sheet || !(isWanted || isThere)) return null
  return createElement(Sheet, isThere ? sheet : {...sheet, ...closed})
}

function LazyScreen({part, ...props}: {part: LazyModule}) {
  const Screen = useSyncExternalStore(part.subscribe, part.get, part.get)
  const {hasFailed, retry} = useLoading(part, true)
  if (Screen) return createElement(Screen, props)
  return hasFailed ? <ScreenFailure retry={retry} /> : <TabLoadingState />
}

function ScreenFailure({retry}: {retry: () => void}) {
  const router = useRouter()
  const [section] = useSegments()
  // A tab has its bar to leave by, and whoever has to sign in would only come back.
  const canLeave = section !== '(tabs)' && section !== 'auth'
  const leave = () => (router.canGoBack() ? router.back() : router.replace('/'))
  return (
    <View style={styles.failure}>
      <EmptyState
        icon="wifi-off"
        title={copy.title}
        text={copy.text}
        action={
          <View style={styles.actions}>
            <PrimaryButton label={copy.retry} onPress={retry} />
            {canLeave && <PrimaryButton variant="outline" label={copy.back} onPress={leave} />}
          </View>
        }
      />
    </View>
  )
}

/**
 * A component that is no part of the first script: `whenNeeded(() => import('./X'), 'X')`. What can be
 * closed is a sheet, and is first drawn when it opens. `closed` is how its owner says that it isn't open,
 * unless by `visible` or `open`.
 */
export function lazyComponent<Module extends object, Name extends keyof Module & string>(
  load: () => Promise<Module>,
  name: Name,
  closed?: Props,
): Module[Name] {
  const part = createLazyModule(async () => (await load())[name] as ComponentType<object>)
  const LazyComponent = (props: Props) => {
    const isSheet =
      closed !== undefined || 'visible' in props || 'open' in props || 'onClose' in props
    return isSheet ? (
      <LazySheet part={part} closed={closed ?? closedBy(props)} sheet={props} />
    ) : (
      <LazyScreen {...props} part={part} />
    )
  }
  lazyModuleOf.set(LazyComponent, part)
  return LazyComponent as Module[Name]
}

const styles = StyleSheet.create({
  failure: {flex: 1, justifyContent: 'center', padding: 20},
  actions: {gap: 10},
})
