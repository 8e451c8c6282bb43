/** Push notifications aren't there yet, so nobody is asked to allow them. */
export const NotificationPermissionGate = () => null
