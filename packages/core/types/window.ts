/** The main window as the page sees it. */
export interface WindowState {
  maximized: boolean
  /** The system draws no frame, so the page draws the window's buttons. */
  frameless?: boolean
  /** Whether closing the window can hide it in the tray. */
  trayReady: boolean
}
