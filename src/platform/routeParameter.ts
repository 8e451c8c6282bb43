/** A parameter that an address names more than once counts by its first value. */
export const firstRouteParam = (parameter: string | string[] | undefined): string | undefined =>
  Array.isArray(parameter) ? parameter[0] : parameter
