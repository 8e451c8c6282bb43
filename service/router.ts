import {serviceError} from './serviceError'
import type {Route} from './types'

interface CompiledRoute {
  route: Route
  parts: readonly string[]
}

const isNamed = (part: string) => part.startsWith(':')

/** Written-out parts first, compared from the left, so that "/tasks/trash" is not taken for an id. */
function byPrecision(one: CompiledRoute, other: CompiledRoute) {
  for (const [index, part] of one.parts.entries()) {
    const difference = Number(isNamed(part)) - Number(isNamed(other.parts[index] ?? ''))
    if (difference !== 0) return difference
  }
  return 0
}

function decodePart(part: string) {
  try {
    return decodeURIComponent(part)
  } catch {
    throw serviceError(400, 'The address is not valid')
  }
}

export function createRouter(routes: readonly Route[]) {
  const groups = new Map<string, CompiledRoute[]>()
  for (const route of routes) {
    const parts = route.path.split('/').slice(1)
    const key = `${route.method} ${parts.length}`
    groups.set(key, [...(groups.get(key) ?? []), {route, parts}])
  }
  for (const group of groups.values()) group.sort(byPrecision)

  return (method: string, path: string) => {
    const given = path.split('/').slice(1)
    const match = groups
      .get(`${method} ${given.length}`)
      ?.find(({parts}) =>
        parts.every((part, index) => (isNamed(part) ? given[index] !== '' : part === given[index])),
      )
    if (!match) return undefined
    const params: Record<string, string> = {}
    for (const [index, part] of match.parts.entries()) {
      if (isNamed(part)) params[part.slice(1)] = decodePart(given[index]!)
    }
    return {route: match.route, params}
  }
}
