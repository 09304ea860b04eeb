import type { ProjectTypeEntry } from '@larkspan/core/types/project.ts'
import { useText } from '../../base/i18n/text.ts'
import { PluginIcon } from '../../base/kit/PluginIcon.tsx'

/** What a type is, and the files that a project of this name would start with. */
export function ProjectTypeDetails({ type, name }: { type: ProjectTypeEntry; name: string }) {
  const t = useText()
  const files = type.scaffoldPreview.map((path) => `├─ ${name ? path.replace('{name}', () => name) : path}`)
  return (
    <>
      <header>
        <PluginIcon icon={type.icon} size={20} />
        <h3>{type.title}</h3>
        <small>{type.pluginName}</small>
      </header>
      <p>{type.description}</p>
      {type.active === false && (
        <small>{t('newProject.willEnable', { plugin: type.pluginName ?? '' })}</small>
      )}
      {files.length > 0 && (
        <section>
          <h4>{t('newProject.files')}</h4>
          <pre>{files.join('\n')}</pre>
        </section>
      )}
    </>
  )
}
