/** The open product as its files were last read. Everything that the views show is computed from that. */
import type { StageId } from '@larkspan/core/product/evidence.ts'
import { isPackageStale, PACKAGE_FOLDER, PACKAGE_MANIFEST } from '@larkspan/core/product/hardwarePackage.ts'
import { PRODUCT_FILES, type Product, parseProduct } from '@larkspan/core/product/Product.ts'
import { computeStages, pickFocusStage, type Stages } from '@larkspan/core/product/stages.ts'
import { useMemo } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useUiLanguage } from '../../base/i18n/text.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { resolvePath } from '../editor/paths.ts'

interface ProductState {
  /** Of the open project; empty when that is no product. */
  folder: string
  product: Product
  packageStale: boolean
  /** The user's choice in this project. Until there is one, the views follow the work. */
  pickedStage?: StageId
  loading: boolean
  /** Grows with each reading; views that load files of their own load them again. */
  rev: number
}

export const productStore = makeStore<ProductState>(() => ({
  folder: '',
  product: parseProduct(() => ''),
  packageStale: false,
  loading: false,
  rev: 0,
}))

let latestRefresh = 0

/** Forgets the product before it. */
export function enterProduct(folder: string): void {
  productStore.setState({ ...productStore.getInitialState(), folder }, true)
  void refreshProduct()
}

/** Never rejects: what cannot be read counts as empty. Of several that overlap, the newest counts. */
export async function refreshProduct(): Promise<void> {
  const mine = ++latestRefresh
  const { folder } = productStore.getState()
  if (!folder) return
  productStore.setState({ loading: true })
  const orNothing = (error: unknown) => void console.warn('[Product] could not be read:', error)
  const [listing, digest, isBuildOld] = await Promise.all([
    bridge.project.listFiles(folder).catch(orNothing),
    bridge.product.packageDigest(folder).catch(orNothing),
    bridge.product.isBuildOld(folder).catch(orNothing),
  ])
  const listed = new Set(listing?.files.map(({ relativePath }) => relativePath.replaceAll('\\', '/')))
  // A product may lack any of them, and each read that fails would be logged.
  const read = async (file: string) =>
    listing && !listed.has(file) ? '' : ((await readProductText(folder, file).catch(orNothing)) ?? '')
  const [manifest = '', ...texts] = await Promise.all(
    [`${PACKAGE_FOLDER}/${PACKAGE_MANIFEST}`, ...PRODUCT_FILES].map(read),
  )
  if (mine !== latestRefresh) return
  productStore.setState(({ rev }) => ({
    product: parseProduct((file) => texts[PRODUCT_FILES.indexOf(file)] ?? '', listing?.files, {
      isBuildOld: isBuildOld ?? false,
      ...(digest?.ok && digest),
    }),
    packageStale: isPackageStale(manifest, digest?.ok ? digest : undefined),
    loading: false,
    rev: rev + 1,
  }))
}

export const readProductText = (folder: string, file: string): Promise<string> =>
  bridge.project.readFile(resolvePath(folder, file))

export const setStage = (pickedStage: StageId): void => productStore.setState({ pickedStage })

/** What the agent is to work on; nothing for other projects. */
export function activeStage(): StageId | undefined {
  const { folder, product, pickedStage, rev } = productStore.getState()
  return folder && rev > 0 ? pickFocusStage(computeStages(product), pickedStage) : pickedStage
}

export function useStages(): { stages: Stages; activeStage: StageId } {
  const product = productStore((state) => state.product)
  const pickedStage = productStore((state) => state.pickedStage)
  const language = useUiLanguage()
  const stages = useMemo(() => computeStages(product, language), [product, language])
  return { stages, activeStage: pickFocusStage(stages, pickedStage) }
}
