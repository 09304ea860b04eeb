/** What comes of a recording. `code` begins with "STT_". */
export type Transcription =
  { ok: true; text: string } | { ok: false; code: string; message: string; status?: number }
