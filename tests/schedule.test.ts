/** The schedules page, with a scripted model behind its tasks. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type AppTextKey, tApp } from '@larkspan/core/i18n/appTexts.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { chatOf, modelSettings } from './support/chatActions.ts'
import { testApp } from './support/testApp.ts'
import { openProject } from './support/userActions.ts'

test('a writing task is made, edited and run; its change is reviewed and applied, and its session read', async () => {
  await using model = await startModelServer((_, index) =>
    index === 0
      ? { calls: [{ name: 'write_file', args: { file_path: 'NOTES.md', content: 'Pin 13 is free.\n' } }] }
      : { say: 'The notes are written.' },
  )
  const project = join(tempFolder({ 'Garden/README.md': '# Garden\n' }), 'Garden')
  const { page, pageErrors } = await testApp({
    settings: { language: 'en', extra: modelSettings(model.url) },
  })
  await openProject(page, project)
  const dialog = page.getByRole('dialog')
  const button = (key: AppTextKey) => dialog.getByRole('button', { name: tApp(key) })
  const field = (key: AppTextKey) => dialog.getByLabel(tApp(key), { exact: true })
  const untilPreviewed = () => dialog.getByText(tApp('schedules.form.cron.next').split('{')[0]!).waitFor()
  async function showPage() {
    await page.keyboard.press('ControlOrMeta+,')
    await dialog.getByText(tApp('settings.section.schedule'), { exact: true }).click()
  }
  await showPage()
  await field('schedules.cap.field').fill('50')
  await page.keyboard.press('Escape')
  await showPage()
  expect(await field('schedules.cap.field').inputValue()).toBe('50')

  await button('schedules.new').click()
  await page.keyboard.type('Notes')
  await page.keyboard.press('Escape') // closes the form, and not the settings around it
  await dialog.getByText(tApp('settings.section.memory'), { exact: true }).click()
  await dialog.getByText(tApp('settings.section.schedule'), { exact: true }).click()
  await button('schedules.new').click()
  await page.keyboard.press('Enter')
  await dialog.getByText(tApp('schedules.check.prompt')).waitFor()
  await field('schedules.form.prompt').fill('Write down the free pins.')
  await button('schedules.form.tier.allow').click()
  await button('schedules.form.tier.confirm').click()
  await untilPreviewed()
  await field('schedules.form.endDate').pressSequentially('01') // and no year
  await field('schedules.form.name.field').press('Enter')
  await dialog.getByText(tApp('schedules.check.endDate')).waitFor()
  await field('schedules.form.endDate').fill('')
  await field('schedules.form.name.field').press('Enter')

  await dialog
    .getByRole('article', { name: 'Notes' })
    .getByRole('button', { name: tApp('schedules.edit') })
    .click()
  await untilPreviewed()
  await field('schedules.form.cron').fill('30 7 * * *') // over a preset
  await untilPreviewed()
  await field('schedules.form.name.field').fill('Pins')
  await page.keyboard.press('Enter')
  await dialog.getByRole('article', { name: 'Pins' }).getByText('30 7 * * *').waitFor()

  await button('schedules.runNow').click()
  await button('schedules.inbox.showChanges').click()
  await button('schedules.review.showDiff').click()
  await dialog.getByText('Pin 13 is free.').waitFor()
  await button('schedules.review.apply').click()
  await dialog
    .getByText(tApp('schedules.review.applied', 'en', { applied: 1 }))
    .first()
    .waitFor()
  await button('schedules.review.apply').waitFor({ state: 'detached' })
  expect(readFileSync(join(project, 'NOTES.md'), 'utf8')).toBe('Pin 13 is free.\n')

  await button('schedules.inbox.openSession').last().click()
  await chatOf(page).getByText('The notes are written.').first().waitFor()
  expect(pageErrors).toEqual([])
})
