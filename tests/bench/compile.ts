/** From the Compile button to the verdict, beside the same compiler commands run by a shell. */

import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Page } from 'playwright-core'
import { type App, startApp } from '../support/App.ts'
import { pickBoard, toolbarButton, verdict } from '../support/buildActions.ts'
import { type Figure, median, time } from '../support/figures.ts'
import { stuckSketch } from '../support/stuckSketch.ts'
import { openProject, typeAtEnd } from '../support/userActions.ts'

const ROUNDS = 15

const SKETCH = `void setup() {
  Serial.begin(9600);
}

void loop() {
  Serial.println(analogRead(A0) * 0.0049);
  delay(100);
}
`

export async function measure(): Promise<Figure[]> {
  const app = await startApp()
  const { page, home } = app
  try {
    const project = home.makeSketch('Volts', { 'Volts.ino': SKETCH })
    await openProject(page, project)
    await pickBoard(page, 'Arduino UNO')

    const first = await compile(page)
    const isCompiler = (command: string) => command.includes(' -c ')
    const firstFloor = await time(() => {
      const input = first.commands.filter(isCompiler).join('\n')
      execFileSync('xargs', ['-d', '\n', '-n1', `-P${availableParallelism()}`, 'sh', '-c'], { input })
      runInShell(first.commands.filter((command) => !isCompiler(command)))
    })

    const rounds = []
    for (let round = 0; round < ROUNDS; round++) {
      await typeAtEnd(page, `\nint edit${round};`)
      const edited = await compile(page)
      const unchanged = await compile(page)
      if (unchanged.commands.length > 0) throw new Error('A build without a change ran the compiler')
      rounds.push({
        edited: edited.ms,
        unchanged: unchanged.ms,
        bare: await time(() => runInShell(edited.commands)),
      })
    }
    const floor = {
      what: 'the commands of a build after an edit, by hand',
      value: median(rounds.map(({ bare }) => bare)),
    }
    return [
      {
        what: 'first compile, with the core',
        value: first.ms,
        floor: { what: 'its commands, on every processor', value: firstFloor },
      },
      {
        what: 'compile after an edit',
        value: median(rounds.map(({ edited }) => edited)),
        floor,
        limit: 1.25 * floor.value,
      },
      {
        what: 'compile with nothing changed',
        value: median(rounds.map(({ unchanged }) => unchanged)),
        floor,
        limit: floor.value / 5,
      },
      { what: 'Cancel, until no compiler is left', value: await cancel(app, project), limit: 1000 },
    ]
  } finally {
    await app.stop()
  }
}

/** Keeps a compiler on every processor, and answers how long Cancel takes to end them. */
async function cancel({ page, home }: App, project: string): Promise<number> {
  const { source, countCompilers } = stuckSketch(home)
  for (let n = 0; n < availableParallelism(); n++) writeFileSync(join(project, `stuck${n}.cpp`), source)
  const until = async (count: number) => {
    while (countCompilers() !== count) await page.waitForTimeout(10)
  }
  await toolbarButton(page, tApp('toolbar.compile')).click()
  await until(availableParallelism())
  return time(async () => {
    await toolbarButton(page, tApp('toolbar.cancel')).click()
    await Promise.all([verdict(page), until(0)])
  })
}

const runInShell = (commands: string[]) => execFileSync('sh', ['-ec', commands.join('\n')])

/** Presses Compile; answers the time until the page holds the verdict, and the commands that the build ran. */
async function compile(page: Page): Promise<{ ms: number; commands: string[] }> {
  await page.waitForTimeout(700) // as a user would: the last verdict's rings are still filling
  return toolbarButton(page, tApp('toolbar.compile')).evaluate(async (button: HTMLElement) => {
    let output: string[] = []
    const stopListening = roreruzOZI.compile.onComplete(({ outputLines }) => (output = outputLines))
    const start = performance.now()
    button.click()
    const headline = await new Promise<Element>((resolve, reject) => {
      setTimeout(() => reject(new Error(`No verdict: ${document.body.textContent}`)), 60_000)
      const watch = new MutationObserver(() => {
        const shown = document.querySelector('.compile__state:is(.is-success, .is-error)')
        if (!shown || output.length === 0) return
        watch.disconnect()
        resolve(shown)
      })
      watch.observe(document.body, { childList: true, subtree: true })
    })
    const ms = performance.now() - start
    stopListening()
    if (!headline.matches('.is-success')) throw new Error(output.join(''))
    return {
      ms,
      commands: output
        .join('')
        .split('\n')
        .filter((line) => /^\S+\/avr-/.test(line)),
    }
  })
}
