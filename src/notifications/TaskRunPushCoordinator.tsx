/** Push notifications aren't there yet, so none can be tapped. */
export const TaskRunPushCoordinator = () => null
