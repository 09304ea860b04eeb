/** The main window as the page sees it. */
export interface WindowState {
  maximized: boolean
  /** Whether closing the window can hide it in the tray. */
  trayReady: boolean
}
