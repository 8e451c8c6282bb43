import * as Linking from 'expo-linking'
import type {CreateAppUrl, Links} from './types'

export const links: Links = {
  getInitialUrl: () => Linking.getInitialURL(),
  subscribe(listener) {
    const subscription = Linking.addEventListener('url', ({url}) => listener(url))
    return () => subscription.remove()
  },
  openUrl: async url => {
    await Linking.openURL(url)
  },
  openAppSettings: () => Linking.openSettings(),
}

export const createAppUrl: CreateAppUrl = (path, query) =>
  Linking.createURL(path, {queryParams: query})
