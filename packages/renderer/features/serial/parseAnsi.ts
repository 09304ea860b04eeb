/** The colours and bold type that a board asks for with ANSI sequences. Other sequences stay in the text. */

const ANSI_COLORS: Record<number, string> = {
  30: 'var(--text)',
  31: 'var(--danger)',
  32: 'var(--success)',
  33: 'var(--warning)',
  34: 'var(--accent)',
  35: '#d6409f',
  36: '#00b8a3',
  37: 'var(--text)',
  90: 'var(--text-2)',
  91: 'var(--danger)',
  92: 'var(--success)',
  93: 'var(--warning)',
  94: 'var(--accent)',
  95: '#e879f9',
  96: '#3ec8d4',
  97: 'var(--text)',
}

export interface Segment {
  text: string
  color: string | undefined
  bold: boolean
}

export function parseAnsi(line: string): Segment[] {
  const segments: Segment[] = []
  let color: string | undefined
  let bold = false
  // Texts and the parameters of sequences, in turn.
  for (const [index, piece] of line.split(/\x1b\[([\d;]*)m/).entries()) {
    if (index % 2 === 0) {
      if (piece) segments.push({ text: piece, color, bold })
      continue
    }
    for (const code of (piece || '0').split(';').filter(Boolean).map(Number)) {
      color = code === 0 ? undefined : (ANSI_COLORS[code] ?? color)
      if (code === 0 || code === 1 || code === 22) bold = code === 1
    }
  }
  return segments
}
