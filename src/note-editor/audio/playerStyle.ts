import type {ThemePalette} from '@/ui/theme/palettes'

/** Returns the theme's colours for the audio players. */
export const buildNoteAudioThemeCss = (palette: ThemePalette): string => `:root {
  --tandeo-audio-play-bg: ${palette.selectedFill};
  --tandeo-audio-play-ink: ${palette.selectedInk};
  --tandeo-audio-bar: ${palette.creamStrong};
  --tandeo-audio-bar-played: ${palette.amber};
  --tandeo-audio-cursor: ${palette.amber};
  --tandeo-audio-ink: ${palette.ink};
  --tandeo-audio-muted: ${palette.muted};
  --tandeo-audio-raised: ${palette.cream};
  --tandeo-audio-surface: ${palette.background};
  --tandeo-audio-chip-bg: ${palette.surface};
  --tandeo-audio-border: ${palette.border};
  --tandeo-audio-danger: ${palette.rose};
  --tandeo-audio-danger-soft: ${palette.roseSoft};
}`

/** Styles of the audio players. A bar and its gap must be as wide as `BAR_PITCH` in `wave.ts`. */
export const NOTE_AUDIO_RUNTIME_CSS = `
.tandeo-audio-block { box-sizing: border-box; width: 100%; margin: 24px 0; padding: 0; border: 0; background: none; color: var(--tandeo-audio-ink); font: 400 14px/1.4 Rubik, system-ui, sans-serif; overflow: visible; user-select: none; -webkit-user-select: none; }
/* The open menu overlaps the blocks below. */
.ProseMirror > .tandeo-audio-block { contain: none; }
.tandeo-audio-block button { display: flex; align-items: center; justify-content: center; margin: 0; padding: 0; border: 0; background: none; color: inherit; font: inherit; cursor: pointer; }
.tandeo-audio-block button:focus-visible { outline: 2px solid var(--tandeo-audio-cursor); outline-offset: 2px; }
.tandeo-audio-block svg { display: block; fill: none; stroke: currentColor; stroke-width: 2; stroke-linecap: round; stroke-linejoin: round; }
.tandeo-audio-row { display: grid; grid-template-columns: 44px minmax(0, 1fr) auto; gap: 12px; align-items: center; min-height: 50px; }
.tandeo-audio-block .tandeo-audio-play { width: 44px; height: 44px; border-radius: 50%; background: var(--tandeo-audio-play-bg); color: var(--tandeo-audio-play-ink); transition: transform 120ms; }
.tandeo-audio-play svg { width: 22px; height: 22px; fill: currentColor; }
.tandeo-audio-play[data-playing="false"] svg { transform: translateX(1px); }
.tandeo-audio-play:active:not(:disabled), .tandeo-audio-more:active { transform: scale(0.95); }
.tandeo-audio-play:disabled { opacity: 1; cursor: default; }
.tandeo-audio-spinner { box-sizing: border-box; width: 20px; height: 20px; border: 2px solid rgb(160 160 160 / 35%); border-top-color: var(--tandeo-audio-play-ink); border-radius: 50%; animation: tandeo-audio-turn 720ms linear infinite; }
@keyframes tandeo-audio-turn { to { transform: rotate(360deg); } }
.tandeo-audio-wave { position: relative; display: flex; align-items: center; height: 50px; overflow: hidden; border-radius: 999px; cursor: pointer; touch-action: none; }
.tandeo-audio-bars { display: flex; flex: none; align-items: center; height: 42px; }
.tandeo-audio-bars i { flex: none; width: 4px; margin-right: 2px; border-radius: 2px; background: var(--tandeo-audio-bar); transition: background 90ms linear; }
.tandeo-audio-bars i.is-played { background: var(--tandeo-audio-bar-played); }
.tandeo-audio-cursor { position: absolute; top: 4px; bottom: 4px; left: 0; width: 1px; background: var(--tandeo-audio-cursor); transform: translateX(-50%); pointer-events: none; }
.tandeo-audio-actions { position: relative; display: flex; align-items: center; gap: 4px; }
.tandeo-audio-time { min-width: 42px; color: var(--tandeo-audio-ink); font-size: 12px; font-variant-numeric: tabular-nums; text-align: right; white-space: nowrap; }
.tandeo-audio-block .tandeo-audio-more { width: 32px; height: 32px; border-radius: 50%; color: var(--tandeo-audio-muted); transition: transform 120ms; }
.tandeo-audio-more svg { width: 18px; height: 18px; }
.tandeo-audio-block :is(.tandeo-audio-more, .tandeo-audio-chip):active { background: var(--tandeo-audio-raised); color: var(--tandeo-audio-ink); }
.tandeo-audio-menu { position: absolute; z-index: 20; top: calc(100% + 8px); right: 0; box-sizing: border-box; width: 244px; padding: 6px; border: 1px solid var(--tandeo-audio-border); border-radius: 14px; background: var(--tandeo-audio-surface); box-shadow: 0 12px 28px rgb(0 0 0 / 18%); }
.tandeo-audio-block .tandeo-audio-delete { justify-content: flex-start; gap: 10px; width: 100%; height: 40px; padding: 0 10px; border-radius: 10px; color: var(--tandeo-audio-danger); font-size: 14px; }
.tandeo-audio-delete svg { width: 18px; height: 18px; }
.tandeo-audio-block .tandeo-audio-delete:active { background: var(--tandeo-audio-danger-soft); }
.tandeo-audio-block audio { display: none !important; }
.tandeo-audio-block video { display: block; width: 100%; max-height: 60vh; margin-bottom: 12px; border-radius: 14px; background: #000; object-fit: contain; }
.tandeo-audio-rail { box-sizing: border-box; display: flex; align-items: center; gap: 8px; width: 100%; min-height: 46px; margin-top: 8px; padding: 6px; overflow: auto hidden; border-radius: 14px; background: var(--tandeo-audio-raised); scrollbar-width: none; touch-action: pan-x; }
.tandeo-audio-rail::-webkit-scrollbar { display: none; }
.tandeo-audio-block .tandeo-audio-chip { flex: none; height: 34px; padding: 0 14px; border-radius: 999px; background: var(--tandeo-audio-chip-bg); color: var(--tandeo-audio-muted); font-size: 13px; white-space: nowrap; }
.tandeo-audio-error { margin-top: 6px; color: var(--tandeo-audio-danger); font-size: 13px; }
.tandeo-audio-block [hidden] { display: none !important; }
`
