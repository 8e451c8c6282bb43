import {Component, type ReactNode} from 'react'
import {StartupFailure} from './StartupFailure'

/** Shows an error screen after a rendering error until the app is restarted. */
export class AppErrorBoundary extends Component<
  {children: ReactNode},
  {error: unknown; failed: boolean}
> {
  override state = {error: undefined as unknown, failed: false}

  static getDerivedStateFromError(error: unknown) {
    return {error, failed: true}
  }

  override render() {
    return this.state.failed ? <StartupFailure error={this.state.error} /> : this.props.children
  }
}
