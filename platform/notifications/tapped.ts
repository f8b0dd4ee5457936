/** Stands in the address at which a tap on a notification opens the app. */
export const TAPPED = 'notification';
