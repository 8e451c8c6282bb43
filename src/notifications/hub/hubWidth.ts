/** Maximum width of the activity feed and the trash. */
export const HUB_WIDTH = 420
