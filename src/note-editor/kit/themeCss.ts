import type {ThemePalette} from '@/ui/theme/palettes'

/** Returns the CSS that applies the app's theme to the editor page. */
export const buildNoteEditorThemeCss = (palette: ThemePalette): string => `
:root {
  --tandeo-note-ground: ${palette.background};
  --tandeo-note-text: ${palette.text};
  --tandeo-note-ink: ${palette.ink};
  --tandeo-note-caret: ${palette.amber};
  --tandeo-note-border: ${palette.border};
  --tandeo-note-quote: ${palette.muted};
  --tandeo-note-faint: ${palette.faint};
}
html, body, #root { background: var(--tandeo-note-ground) !important; }
body { color: var(--tandeo-note-text); }
.ProseMirror { color: var(--tandeo-note-text); caret-color: var(--tandeo-note-caret); }
.ProseMirror :is(h1, h2, h3, h4) { color: var(--tandeo-note-ink); }
.ProseMirror blockquote { border-left-color: var(--tandeo-note-border); color: var(--tandeo-note-quote); }
.ProseMirror hr { background: var(--tandeo-note-border); }
.ProseMirror .is-empty::before { color: var(--tandeo-note-faint); }
`
