import {serviceError} from './serviceError'
import type {Route} from './types'

interface CompiledRoute {
  route: Route
  parts: readonly string[]
}

const isParameter = (part: string) => part.startsWith(':')

/** Sorts exact parts before parameters, so that "/tasks/trash" isn't matched as an ID. */
function byPrecision(one: CompiledRoute, other: CompiledRoute) {
  for (const [index, part] of one.parts.entries()) {
    const difference = Number(isParameter(part)) - Number(isParameter(other.parts[index] ?? ''))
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
    const pathParts = path.split('/').slice(1)
    const match = groups
      .get(`${method} ${pathParts.length}`)
      ?.find(({parts}) =>
        parts.every((part, index) =>
          isParameter(part) ? pathParts[index] !== '' : part === pathParts[index],
        ),
      )
    if (!match) return undefined
    const params: Record<string, string> = {}
    for (const [index, part] of match.parts.entries()) {
      if (isParameter(part)) params[part.slice(1)] = decodePart(pathParts[index]!)
    }
    return {route: match.route, params}
  }
}
