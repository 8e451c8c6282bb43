/** A value as it stands in a script of the page: no text of a note can end the script. */
export const toScriptLiteral = (value: unknown) =>
  (JSON.stringify(value) ?? 'null').replaceAll('<', '\\u003c')
