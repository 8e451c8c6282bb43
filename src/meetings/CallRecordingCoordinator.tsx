/** Calls can't be recorded yet. */
export const CallRecordingCoordinator = () => null
