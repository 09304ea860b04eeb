/** For whoever starts several things: the one function that stops them all, in the order in which they are given. */
export const joinStops =
  (...stops: (() => unknown)[]) =>
  (): void => {
    for (const stop of stops) stop()
  }
