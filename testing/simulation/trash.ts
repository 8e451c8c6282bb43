import {getTrashItems, restoreTrashItem} from '@/notifications/trash/api'
import {type Operation, pick} from './scene'

/** Somebody looks into the trash and takes something out of it, if the service lets them. */
export const restoreSomething: Operation = async ({device, random}) => {
  const {apiFetch} = device.core.session()
  const choice = random()
  void getTrashItems(apiFetch)
    .then(({items}) => {
      const item = pick(items, () => choice)
      return item && restoreTrashItem(apiFetch, item)
    })
    .catch(() => {})
  return 'restores something'
}
