/** Returns the value as a JavaScript literal in which no text can close the script element. */
export const toScriptLiteral = (value: unknown) =>
  (JSON.stringify(value) ?? 'null').replaceAll('<', '\\u003c')
