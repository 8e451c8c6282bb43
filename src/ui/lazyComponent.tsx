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
import {createStore} from '@/platform/createStore'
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
  const component = createStore<ComponentType<object> | null>(null)
  let loading: Promise<void> | null = null
  const lazyModule: LazyModule = {
    subscribe: component.subscribe,
    get: component.get,
    load() {
      loading ??= read().then(component.set, (error: unknown) => {
        loading = null
        throw error
      })
      return loading
    },
  }
  lazyModules.push(lazyModule)
  return lazyModule
}

/** Loads all lazy components in the background, so that they also open offline later. */
export async function preloadAllComponents(pause: () => Promise<void>): Promise<void> {
  for (const lazyModule of lazyModules) {
    await pause()
    // A component that fails to load now is loaded again when it opens, which shows the error.
    await lazyModule.load().catch(() => {})
  }
}

/** Loads a screen that will open soon, so that it doesn't show a loader first. */
export const preloadComponent = (screen: object) =>
  void lazyModuleOf
    .get(screen)
    ?.load()
    .catch(() => {})

/** Loads the component when it is needed. An error is kept until the user retries or closes the component. */
function useLoadModule(lazyModule: LazyModule, isNeeded: boolean) {
  const [hasFailed, setHasFailed] = useState(false)
  if (hasFailed && !isNeeded) setHasFailed(false)
  const shouldLoad = isNeeded && !hasFailed
  useEffect(() => {
    if (!shouldLoad || lazyModule.get()) return
    let isCurrent = true
    lazyModule.load().catch(() => {
      if (isCurrent) setHasFailed(true)
    })
    return () => void (isCurrent = false)
  }, [lazyModule, shouldLoad])
  return {hasFailed, retry: () => setHasFailed(false)}
}

type Props = Record<string, unknown>

/** Returns the props that close a sheet. Without such a prop, the parent unmounts the sheet to close it. */
const getClosedProps = (props: Props): Props =>
  'visible' in props ? {visible: false} : 'open' in props ? {open: false} : {}

const isClosed = (props: Props, closed: Props) =>
  Object.keys(closed).length > 0 &&
  Object.entries(closed).every(([name, value]) => props[name] === value)

interface SheetPartProps {
  lazyModule: LazyModule
  closed: Props
  sheet: Props & {
    onClose?: () => void
    onOpenChange?: (open: boolean) => void
    onDismiss?: () => void
  }
}

/**
 * Renders a sheet once it is loaded. A loading error is shown in an alert, since a closed sheet has no
 * place for it.
 */
function LazySheet({lazyModule, closed, sheet}: SheetPartProps) {
  const Sheet = useSyncExternalStore(lazyModule.subscribe, lazyModule.get, lazyModule.get)
  const isNeeded = !isClosed(sheet, closed)
  const {hasFailed, retry} = useLoadModule(lazyModule, isNeeded)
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

  // Mounts the sheet closed and opens it in the next render, otherwise its opening animation wouldn't run.
  const [isMounted, setMounted] = useState(false)
  const shouldLoad = Sheet !== null && isNeeded
  useLayoutEffect(() => {
    if (shouldLoad) setMounted(true)
  }, [shouldLoad])
  if (!Sheet || !(isNeeded || isMounted)) return null
  return createElement(Sheet, isMounted ? sheet : {...sheet, ...closed})
}

function LazyScreen({lazyModule, ...props}: {lazyModule: LazyModule}) {
  const Screen = useSyncExternalStore(lazyModule.subscribe, lazyModule.get, lazyModule.get)
  const {hasFailed, retry} = useLoadModule(lazyModule, true)
  if (Screen) return createElement(Screen, props)
  return hasFailed ? <ScreenFailure retry={retry} /> : <TabLoadingState />
}

function ScreenFailure({retry}: {retry: () => void}) {
  const router = useRouter()
  const [section] = useSegments()
  // Tabs have the tab bar, and a signed-out user would be redirected back here.
  const canLeave = section !== '(tabs)' && section !== 'auth'
  const goBack = () => (router.canGoBack() ? router.back() : router.replace('/'))
  return (
    <View style={styles.failure}>
      <EmptyState
        icon="wifi-off"
        title={copy.title}
        text={copy.text}
        action={
          <View style={styles.actions}>
            <PrimaryButton label={copy.retry} onPress={retry} />
            {canLeave && <PrimaryButton variant="outline" label={copy.back} onPress={goBack} />}
          </View>
        }
      />
    </View>
  )
}

/**
 * Returns a component that is loaded when it is first needed, outside the initial bundle: `lazyComponent(()
 * => import('./X'), 'X')`. A component with a prop to close it is a sheet, and is mounted when it first
 * opens. `closed` contains the props of the closed sheet, if they aren't `visible` or `open`.
 */
export function lazyComponent<Module extends object, Name extends keyof Module & string>(
  load: () => Promise<Module>,
  name: Name,
  closed?: Props,
): Module[Name] {
  const lazyModule = createLazyModule(async () => (await load())[name] as ComponentType<object>)
  const LazyComponent = (props: Props) => {
    const isSheet =
      closed !== undefined || 'visible' in props || 'open' in props || 'onClose' in props
    return isSheet ? (
      <LazySheet lazyModule={lazyModule} closed={closed ?? getClosedProps(props)} sheet={props} />
    ) : (
      <LazyScreen {...props} lazyModule={lazyModule} />
    )
  }
  lazyModuleOf.set(LazyComponent, lazyModule)
  return LazyComponent as Module[Name]
}

const styles = StyleSheet.create({
  failure: {flex: 1, justifyContent: 'center', padding: 20},
  actions: {gap: 10},
})
