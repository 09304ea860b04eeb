/** A long job outlives its tool outputs, so what matters in them has to be written down in time. */
export const PACE =
  'Between tool calls write one sentence of intent, at most 25 words, and after it whatever facts from the outputs you will still need: in a long conversation old outputs are cut.'
