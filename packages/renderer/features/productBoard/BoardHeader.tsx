import { STAGE_IDS } from '@larkspan/core/product/evidence.ts'
import { PACKAGE_FOLDER } from '@larkspan/core/product/hardwarePackage.ts'
import { FolderOpen, Package, RefreshCw } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { joinClasses } from '../../base/kit/joinClasses.ts'
import { editorStore } from '../editor/editorStore.ts'
import { productStore, refreshProduct } from '../product/productStore.ts'
import { EvidenceMeter } from '../product/stageSigns.tsx'
import { composeInAi, revealProjectFile } from './boardActions.ts'

export function BoardHeader({ stagesDone }: { stagesDone: number }) {
  const t = useText()
  const name = editorStore((state) => state.project?.name)
  const loading = productStore((state) => state.loading)
  return (
    <header className="product-board__header">
      <div className="product-board__name">
        <h2 title={name}>{name}</h2>
        <span className="ui-caption">{t('product.brand')}</span>
      </div>
      <EvidenceMeter />
      <hr />
      <div className="product-meter">
        {t('product.meter.stages')}
        <b>
          {stagesDone}/{STAGE_IDS.length}
        </b>
      </div>
      <IconButton
        label={t('product.refresh')}
        icon={<RefreshCw />}
        className={joinClasses(loading && 'is-loading')}
        onClick={refreshProduct}
      />
      <PackageButton />
    </header>
  )
}

function PackageButton() {
  const t = useText()
  const { packageFileCount, hasManifest } = productStore((state) => state.product)
  const isStale = productStore((state) => state.packageStale)
  const state = packageFileCount === 0 ? 'build' : isStale ? 'stale' : 'ready'
  const open = () => revealProjectFile(PACKAGE_FOLDER)
  return (
    <>
      <Button
        className={`package-button is-${state}`}
        icon={<Package />}
        title={t(`product.package.${state}Hint`)}
        onClick={state === 'ready' ? open : () => composeInAi(t('product.package.request'))}
      >
        {t(`product.package.${state}`)}{' '}
        {packageFileCount > 0 && (
          <small>
            {packageFileCount}
            {hasManifest ? isStale && '!' : '*'}
          </small>
        )}
      </Button>
      {state === 'stale' && (
        <IconButton label={t('product.package.readyHint')} icon={<FolderOpen />} onClick={open} />
      )}
    </>
  )
}
