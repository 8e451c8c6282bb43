/** The settings aren't there yet. */
export const SettingsSheetHost = () => null
