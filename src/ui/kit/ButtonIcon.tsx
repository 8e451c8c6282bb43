import type {ComponentType} from 'react'
import {Ionicon, type IoniconName} from './Ionicon'

interface IconLook {
  size: number
  color: string
}

export type ButtonIconSource = IoniconName | ComponentType<IconLook>

export function ButtonIcon({icon: Icon, ...look}: IconLook & {icon: ButtonIconSource}) {
  return typeof Icon === 'string' ? <Ionicon name={Icon} {...look} /> : <Icon {...look} />
}
