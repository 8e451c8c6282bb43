type AnalyticsValue = string | number | boolean | null
export type AnalyticsProperties = Record<string, AnalyticsValue | undefined>

/** The interface that a product analytics client must implement. */
export interface AnalyticsClient {
  identify(userId: string, properties: Record<string, AnalyticsValue>): void
  reset(): void
  capture(event: string, properties: Record<string, AnalyticsValue>): void
  screen(name: string, properties: Record<string, AnalyticsValue>): void
  Provider: React.ComponentType<{
    client: AnalyticsClient
    autocapture: {captureScreens: boolean; captureTouches: boolean}
    children: React.ReactNode
  }>
}

export function sanitizeProperties(
  properties: AnalyticsProperties = {},
): Record<string, AnalyticsValue> {
  const sanitized: Record<string, AnalyticsValue> = {app_surface: 'mobile', platform: 'android'}
  for (const [key, value] of Object.entries(properties))
    if (value !== undefined) sanitized[key] = value
  return sanitized
}

/** Creates the analytics functions. Without a client they do nothing. */
export const createAnalytics = (client: AnalyticsClient | undefined) => ({
  enabled: client !== undefined,
  capture(event: string, properties?: AnalyticsProperties) {
    client?.capture(event, sanitizeProperties(properties))
  },
  screen(name: string, properties?: AnalyticsProperties) {
    client?.screen(name, sanitizeProperties(properties))
  },
  identify(userId?: string | null, properties?: AnalyticsProperties) {
    if (userId) client?.identify(userId, sanitizeProperties(properties))
  },
  reset() {
    client?.reset()
  },
})

/** Undefined, as no analytics service is configured. */
export const analyticsClient = undefined as AnalyticsClient | undefined
export const analytics = createAnalytics(analyticsClient)
