/** What the empty chat says and suggests. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import {
  Activity,
  Box,
  Bug,
  ChartLine,
  CircleHelp,
  ClipboardCheck,
  Cpu,
  FlaskConical,
  Gauge,
  Lightbulb,
  ListChecks,
  type LucideIcon,
  Orbit,
  Plus,
  Recycle,
  ShoppingCart,
  Thermometer,
  Upload,
} from 'lucide-react'

const SHOWN_EXAMPLES = 4
const EMBEDDED_TYPES = /^(arduino|firmware|esp-idf|stm32-cube)$|^stm32-bare-/

export type ExampleTab = 'code' | 'product'
type Example = [text: AppTextKey, icon: LucideIcon]

const EMPTY_TITLES: AppTextKey[] = [
  'ai.empty.title',
  'ai.empty.title.1',
  'ai.empty.title.2',
  'ai.empty.title.3',
  'ai.empty.title.4',
  'ai.empty.title.5',
  'ai.empty.title.6',
  'ai.empty.title.7',
]

const EMPTY_SUGGESTIONS: Record<'none' | 'embedded' | 'software' | 'product', Example[]> = {
  none: [
    ['ai.empty.suggest.none.0', Lightbulb],
    ['ai.empty.suggest.none.1', Thermometer],
    ['ai.empty.suggest.none.2', Bug],
    ['ai.empty.suggest.none.3', Cpu],
    ['ai.empty.suggest.none.4', Orbit],
    ['ai.empty.suggest.none.5', CircleHelp],
  ],
  embedded: [
    ['ai.empty.suggest.embedded.0', Upload],
    ['ai.empty.suggest.embedded.1', Activity],
    ['ai.empty.suggest.embedded.2', Bug],
    ['ai.empty.suggest.embedded.3', Gauge],
    ['ai.empty.suggest.embedded.4', Lightbulb],
    ['ai.empty.suggest.embedded.5', Thermometer],
  ],
  software: [
    ['ai.empty.suggest.software.0', Gauge],
    ['ai.empty.suggest.software.1', FlaskConical],
    ['ai.empty.suggest.software.2', ChartLine],
    ['ai.empty.suggest.software.3', Plus],
    ['ai.empty.suggest.software.4', CircleHelp],
    ['ai.empty.suggest.software.5', Recycle],
  ],
  product: [
    ['ai.empty.suggest.product.0', Thermometer],
    ['ai.empty.suggest.product.1', ListChecks],
    ['ai.empty.suggest.product.2', Box],
    ['ai.empty.suggest.product.3', ShoppingCart],
    ['ai.empty.suggest.product.4', Upload],
    ['ai.empty.suggest.product.5', ClipboardCheck],
  ],
}

export const pickTitle = (): AppTextKey => shuffled(EMPTY_TITLES)[0]!

export function pickSuggestions(tab: ExampleTab, projectType: string | undefined): Example[] {
  const forProject = !projectType ? 'none' : EMBEDDED_TYPES.test(projectType) ? 'embedded' : 'software'
  return shuffled(EMPTY_SUGGESTIONS[tab === 'product' ? tab : forProject]).slice(0, SHOWN_EXAMPLES)
}

function shuffled<Item>(items: Item[]): Item[] {
  const left = [...items]
  return items.flatMap(() => left.splice(Math.floor(Math.random() * left.length), 1))
}
