import { onTestFailed, onTestFinished } from 'vitest'
import { type App, type AppOptions, startApp } from './App.ts'

/** Starts the program for the running test and stops it afterwards. When the test fails, its log is printed. */
export async function testApp(options?: AppOptions): Promise<App> {
  const app = await startApp(options)
  onTestFailed(() => console.log(app.program.output, ...app.pageErrors))
  onTestFinished(app.stop)
  return app
}
