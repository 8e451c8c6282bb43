/** Push notifications aren't there yet, so there is no device to register again. */
export const NotificationDeviceSync = () => null
