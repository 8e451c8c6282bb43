import {Redirect} from 'expo-router'

/** Redirects unknown URLs, for example from old links, to the Today tab. */
export default function UnknownAddress() {
  return <Redirect href="/" />
}
