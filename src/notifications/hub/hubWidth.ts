/** How wide the column of both panels gets on a wide screen. */
export const HUB_WIDTH = 420
