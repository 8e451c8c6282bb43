import type {NotificationResponse} from 'expo-notifications'
import type {LoadNotifications, NotificationTap} from './types'

/** The app's project ID at Expo's push service. */
const PUSH_PROJECT_ID = process.env.EXPO_PUBLIC_PUSH_PROJECT_ID

const toTap = ({actionIdentifier, notification}: NotificationResponse): NotificationTap => ({
  notificationId: notification.request.identifier,
  actionId: actionIdentifier,
  data: notification.request.content.data ?? {},
})

export const loadNotifications: LoadNotifications = async () => {
  const expo = await import('expo-notifications')
  return {
    setPresentation: rule =>
      expo.setNotificationHandler({
        handleNotification: async ({request}) => {
          const {sound, badge, banner, list} = rule(request.content.data ?? {})
          return {
            shouldPlaySound: sound,
            shouldSetBadge: badge,
            shouldShowBanner: banner,
            shouldShowList: list,
          }
        },
      }),
    getPermission: async () => (await expo.getPermissionsAsync()).status,
    requestPermission: async () => (await expo.requestPermissionsAsync()).status,
    async setChannel({id, name, vibration, lightColor}) {
      await expo.setNotificationChannelAsync(id, {
        name,
        importance: expo.AndroidImportance.MAX,
        vibrationPattern: vibration,
        lightColor,
      })
    },
    async setCategory({id, actions}) {
      await expo.setNotificationCategoryAsync(
        id,
        actions.map(action => ({
          identifier: action.id,
          buttonTitle: action.title,
          options: {opensAppToForeground: action.opensApp},
        })),
      )
    },
    getCategories: async () =>
      (await expo.getNotificationCategoriesAsync()).map(({identifier, actions}) => ({
        id: identifier,
        actionIds: actions.map(action => action.identifier),
      })),
    async schedule({title, body, data, categoryId, date, channelId}) {
      await expo.scheduleNotificationAsync({
        content: {title, body, data, categoryIdentifier: categoryId, sound: true},
        trigger: {type: expo.SchedulableTriggerInputTypes.DATE, date, channelId},
      })
    },
    getScheduled: async () =>
      (await expo.getAllScheduledNotificationsAsync()).map(({identifier, content}) => ({
        id: identifier,
        title: content.title ?? '',
        body: content.body ?? '',
        data: content.data ?? {},
        categoryId: content.categoryIdentifier ?? undefined,
      })),
    cancelScheduled: id => expo.cancelScheduledNotificationAsync(id),
    getPushToken: async () =>
      PUSH_PROJECT_ID
        ? (await expo.getExpoPushTokenAsync({projectId: PUSH_PROJECT_ID})).data
        : null,
    onTap(listener) {
      const subscription = expo.addNotificationResponseReceivedListener(response =>
        listener(toTap(response)),
      )
      return () => subscription.remove()
    },
    getLastTap() {
      const response = expo.getLastNotificationResponse()
      return response ? toTap(response) : null
    },
    finishTap({notificationId}) {
      expo.clearLastNotificationResponse()
      // Android removes a tapped notification, but not after a press on one of its buttons.
      expo.dismissNotificationAsync(notificationId).catch(() => {})
    },
  }
}
