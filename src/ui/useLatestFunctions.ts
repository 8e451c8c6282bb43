import {useInsertionEffect, useRef, useState} from 'react'

type Functions<Given> = {[Name in keyof Given]: (...args: never[]) => unknown}

/**
 * Functions that never change and always run the ones given last, for an object that outlives many
 * redraws of its owner. Not to be called while drawing.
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
