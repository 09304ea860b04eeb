export const log = (text: string): void => console.log(`[schedule] ${text}`)
