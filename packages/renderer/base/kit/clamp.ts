/** The value, or the nearer end of the range when it lies outside. */
export const clamp = (value: number, least: number, most: number): number =>
  Math.min(Math.max(value, least), most)
