/** The editor page's program, built from `main.ts` before the app is. */
export const editorCode: string
