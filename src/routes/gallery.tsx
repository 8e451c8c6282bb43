import {Redirect} from 'expo-router'
import type {ComponentType} from 'react'

// The condition is settled when the app is built, so a release carries nothing of the gallery.
const Gallery: ComponentType = __DEV__
  ? (require('@/shell/GalleryScreen') as {GalleryScreen: ComponentType}).GalleryScreen
  : () => <Redirect href="/" />

export default Gallery
