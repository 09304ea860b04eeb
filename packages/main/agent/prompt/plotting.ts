/** Models print "brightness:128", of which the plotter can draw nothing. */
export const PLOTTING =
  '- Values that the user wants to see as a curve: print nothing but the numbers, the values of one moment on one line, separated by commas or blanks. The plotter reads no names and no units.'
