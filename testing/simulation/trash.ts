import {getTrashItems, restoreTrashItem} from '@/notifications/trash/api'
import {type Operation, pickRandom} from './scene'

/** Restores a random record from the trash, if the service allows it. */
export const restoreFromTrash: Operation = async ({device, random}) => {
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
