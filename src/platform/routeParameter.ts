/** Returns the first value of a parameter that a URL may contain more than once. */
export const firstRouteParam = (parameter: string | string[] | undefined): string | undefined =>
  Array.isArray(parameter) ? parameter[0] : parameter
