import {Redirect} from 'expo-router'

/** An address that the app doesn't know, such as one of an old link, leads home. */
export default function UnknownAddress() {
  return <Redirect href="/" />
}
