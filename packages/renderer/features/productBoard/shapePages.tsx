// biome-ignore-all lint/suspicious/noArrayIndexKey: lines hold no state, and a file may name a thing twice
import type { Product } from '@larkspan/core/product/Product.ts'
import { hasShape } from '@larkspan/core/product/shape.ts'
import { Box } from 'lucide-react'
import type { ReactNode } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { LinkButton } from '../../base/kit/LinkButton.tsx'
import { makeStore } from '../../base/kit/makeStore.ts'
import { Note } from '../../base/kit/Note.tsx'
import { Row } from '../../base/kit/Row.tsx'
import { Tabs } from '../../base/kit/Tabs.tsx'
import { confirmShape, registerMesh } from '../product/confirmations.ts'
import { openProjectFile, revealProjectFile } from './boardActions.ts'
import { Confirmation, EmptyStage, FigureTiles } from './boardParts.tsx'
import { ShapeImageView } from './shape/ShapeImageView.tsx'
import { StlViewer } from './shape/StlViewer.tsx'

/**
 * Matches project paths with forward slashes, in any letter case: "design/parts/lid.STL" fits,
 * "old/design/lid.stl" does not, since the folder must come first.
 */
const MESH_FILE = /^design\/.*\.(stl|obj|3mf)$/i

/** Outlives a look at another stage. */
const previewStore = makeStore<{ mode: '3d' | '2d' }>(() => ({ mode: '3d' }))

/**
 * Each side of `dims` becomes a tile, so a `w` of 72 gives "W", 72 and the unit. The parts are
 * independent: a shape without dimensions or model still lists its views and can be confirmed.
 */
export function ShapePage({ shape }: Product) {
  const t = useText()
  if (!hasShape(shape)) return <EmptyStage stage="shape" />
  const { dims, unit, model, views } = shape
  return (
    <>
      {dims && (
        <FigureTiles figures={Object.entries(dims).map(([side, size]) => [side.toUpperCase(), size, unit])} />
      )}
      {model && <FileRow file={model} start={<Box />} />}
      {views.map(({ kind, file, label }, index) => (
        <FileRow key={index} file={file} start={<Badge>{kind}</Badge>} label={label} />
      ))}
      <Note>
        {t('product.shape.where')}{' '}
        <LinkButton onClick={() => revealProjectFile('design')}>{t('product.shape.openFolder')}</LinkButton>
      </Note>
      <Confirmation stage="shape" isConfirmed={shape.confirmed} confirm={confirmShape} />
    </>
  )
}

/**
 * The whole path is both title and text. The model's row passes no label, which leaves its
 * trailing note empty.
 */
function FileRow({ file, start, label }: { file: string; start: ReactNode; label?: string }) {
  return (
    <Row
      icon={<span className="row__key">{start}</span>}
      trailing={<span className="ui-note">{label}</span>}
      title={file}
      onClick={() => openProjectFile(file)}
    >
      {file}
    </Row>
  )
}

/**
 * Without a registered mesh there are no tabs and the picture is shown whatever the stored mode
 * says. The mode itself is left alone, so it applies again once a mesh is there.
 */
export function PreviewPage({ shape, files }: Product) {
  const t = useText()
  const mode = previewStore((state) => state.mode)
  const { mesh, views } = shape
  // A suggestion is made only while no mesh is registered, and it is the first match in the order
  // of `files`. It may be an .obj or .3mf; if `StlViewer` then fails to show it, its note says
  // that the file is no STL.
  const unregistered = mesh ? undefined : files.find((file) => MESH_FILE.test(file))
  // The keys serve twice, as the values kept in the store and as the endings of the text keys.
  const modes = (['3d', '2d'] as const).map((key) => ({ key, label: t(`product.shape.${key}`) }))
  // Used only when there is no mesh.
  const withoutMesh = views.length > 0 ? 'product.shape.views' : 'product.shape.noViews'
  return (
    <>
      {unregistered && (
        <Note>
          {t('product.shape.found', { path: unregistered })}{' '}
          <LinkButton onClick={() => registerMesh(unregistered)}>{t('product.shape.register')}</LinkButton>
        </Note>
      )}
      {mesh && (
        <Tabs items={modes} activeKey={mode} onChange={(key) => previewStore.setState({ mode: key })} />
      )}
      {mesh && mode === '3d' ? <StlViewer file={mesh} /> : <ShapeImageView shape={shape} />}
      <Note>{t(mesh ? 'product.shape.viewsAndMesh' : withoutMesh, { n: views.length })}</Note>
    </>
  )
}
