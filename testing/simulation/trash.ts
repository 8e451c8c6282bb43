import {getTrashItems, restoreTrashItem} from '@/notifications/trash/api'
import {type Operation, pickRandom} from './scene'

/** Somebody looks into the trash and takes something out of it, if the service lets them. */
export const restoreSomething: Operation = async ({device, random}) => {
  const {apiFetch} = device.core.session()
  const choice = random()
  void getTrashItems(apiFetch)
    .then(({items}) => {
      const item = pickRandom(items, () => choice)
      return item && restoreTrashItem(apiFetch, item)
    })
    .catch(() => {})
  return 'restores something'
}
