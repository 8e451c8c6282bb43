/*
 * Wraps the public booking screen as a component without props.
 */
import {PublicBookingScreen} from './PublicBookingScreen'

export const PublicBookingRoute = () => <PublicBookingScreen />
