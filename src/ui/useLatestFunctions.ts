import {useInsertionEffect, useRef, useState} from 'react'

type Functions<Given> = {[Name in keyof Given]: (...args: never[]) => unknown}

/**
 * Returns stable functions that call the latest given ones, for objects that outlast several renders. Don't
 * call them during rendering.
 */
export function useLatestFunctions<Given extends Functions<Given>>(given: Given): Given {
  const latest = useRef(given)
  useInsertionEffect(() => {
    latest.current = given
  })
  const [functions] = useState(() => {
    const names = Object.keys(given) as (keyof Given)[]
    const call =
      (name: keyof Given) =>
      (...args: never[]) =>
        latest.current[name](...args)
    return Object.fromEntries(names.map(name => [name, call(name)])) as Given
  })
  return functions
}
