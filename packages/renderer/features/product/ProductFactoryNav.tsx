/** The left panel of a product: its five stages, and its files on demand. */
import './ProductFactoryNav.css'
import { STAGE_IDS } from '@larkspan/core/product/evidence.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { ChevronDown, ChevronRight, FolderOpen, Package, Plus } from 'lucide-react'
import { useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { FirstStep } from '../../base/kit/FirstStep.tsx'
import { PanelHeader } from '../../base/kit/PanelHeader.tsx'
import { Row } from '../../base/kit/Row.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import { openProjectFromDialog } from '../explorer/openProject.ts'
import { ProjectExplorer } from '../explorer/ProjectExplorer.tsx'
import { useStages } from './productStore.ts'
import { showStage } from './showBoard.ts'
import { EvidenceMeter, StageGlyph, stageNumber } from './stageSigns.tsx'

const newProduct = () => uiStore.setState({ newProjectPresetType: 'product', newProjectOpen: true })

export function ProductFactoryNav() {
  const t = useText()
  const project = editorStore((state) => state.project)
  return (
    <>
      <PanelHeader
        title={t('sidebar.product')}
        actions={[
          { icon: <FolderOpen />, tooltip: t('product.open'), onClick: openProjectFromDialog },
          { icon: <Plus />, tooltip: t('product.new'), onClick: newProduct },
        ]}
      />
      {project?.projectType === 'product' ? (
        <StageList project={project} />
      ) : (
        <NoProduct name={project?.name} />
      )}
    </>
  )
}

function StageList({ project }: { project: ProjectInfo }) {
  const t = useText()
  const { stages, activeStage } = useStages()
  const [showsFiles, setShowsFiles] = useState(false)
  return (
    <>
      <nav className="stage-nav" aria-label={t('product.stages')}>
        <EvidenceMeter />
        {STAGE_IDS.map((id) => stages[id]).map(({ id, state, note }) => (
          <button
            key={id}
            type="button"
            className="stage-nav__stage"
            data-state={state}
            aria-current={id === activeStage ? 'step' : undefined}
            title={note}
            onClick={() => showStage(id)}
          >
            <span className="stage-number">{stageNumber(id)}</span>
            <StageGlyph state={state} />
            <b>{t(`ai.stage.${id}`)}</b>
            <small>{t(`product.state.${state}`)}</small>
            <span className="ui-note">{note}</span>
          </button>
        ))}
        <Row
          icon={showsFiles ? <ChevronDown /> : <ChevronRight />}
          aria-expanded={showsFiles}
          onClick={() => setShowsFiles(!showsFiles)}
        >
          {t('product.files')}
        </Row>
      </nav>
      {showsFiles && <ProjectExplorer key={project.path} project={project} />}
    </>
  )
}

function NoProduct({ name }: { name?: string }) {
  const t = useText()
  return (
    <FirstStep
      icon={<Package />}
      title={t('product.other.title')}
      tip={name ? t('product.other.regular', { name }) : t('product.other.none')}
    >
      <Button variant="primary" size="lg" icon={<Plus />} onClick={newProduct}>
        {t('product.new')}
      </Button>
      <Row icon={<FolderOpen />} trailing={<ChevronRight />} onClick={openProjectFromDialog}>
        {t('product.open')}
      </Row>
    </FirstStep>
  )
}
