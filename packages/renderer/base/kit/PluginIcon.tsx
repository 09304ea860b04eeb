/** The picture for the `icon` text of a plugin, a view, a command or a project type. */
import {
  BookMarked,
  BookOpen,
  Box,
  Boxes,
  Braces,
  Bug,
  CircleDot,
  CircuitBoard,
  Code,
  Cog,
  Cpu,
  Download,
  ExternalLink,
  FileCode,
  FileTerminal,
  FileText,
  Folder,
  FolderOpen,
  Gauge,
  Globe,
  HardDrive,
  Infinity as InfinityLoop,
  Info,
  Layers,
  Lock,
  type LucideIcon,
  Microchip,
  Monitor,
  Package,
  PencilRuler,
  Play,
  Plug,
  Power,
  Radio,
  RefreshCw,
  Rocket,
  Search,
  Settings,
  SlidersHorizontal,
  Terminal,
  Upload,
  Wifi,
  Wrench,
} from 'lucide-react'

/** Brands are hinted at with a line icon: their real marks are not ours to ship. */
const BRAND_MARKS: Record<string, LucideIcon> = {
  arduino: InfinityLoop,
  espressif: Wifi,
  stm32: Microchip,
  stm: Microchip,
  wokwi: CircuitBoard,
  easyeda: PencilRuler,
  lceda: PencilRuler,
  openscad: Boxes,
  sdcc: Cpu,
  python: FileTerminal,
  cpp: Braces,
  'c++': Braces,
  product: Package,
}

const PLUGIN_ICONS: Record<string, LucideIcon> = {
  wrench: Wrench,
  info: Info,
  package: Package,
  'book-open': BookOpen,
  'book-marked': BookMarked,
  globe: Globe,
  radio: Radio,
  cpu: Cpu,
  plug: Plug,
  terminal: Terminal,
  settings: Settings,
  layers: Layers,
  'sliders-horizontal': SlidersHorizontal,
  'hard-drive': HardDrive,
  'file-code': FileCode,
  play: Play,
  upload: Upload,
  bug: Bug,
  monitor: Monitor,
  box: Box,
  'circle-dot': CircleDot,
  gauge: Gauge,
  power: Power,
  'refresh-cw': RefreshCw,
  search: Search,
  rocket: Rocket,
  cog: Cog,
  code: Code,
  folder: Folder,
  'folder-open': FolderOpen,
  'file-text': FileText,
  lock: Lock,
  'external-link': ExternalLink,
  download: Download,
}

const PICTURES = new Map(Object.entries({ ...PLUGIN_ICONS, ...BRAND_MARKS }))
const EMOJI = /[\u{1F000}-\u{1FAFF}\u2600-\u27BF\u2B00-\u2BFF]|\uFE0F/u

interface Props {
  icon?: string
  size?: number
  /** Without one the icon takes the colour of the text around it. */
  color?: string
  className?: string
}

/** An emoji stands for itself; a name that is not known gives the gear. */
export function PluginIcon({ icon = '', size = 14, color, className }: Props) {
  const name = icon.trim()
  if (EMOJI.test(name)) {
    return (
      <span className={className} style={{ fontSize: size, lineHeight: 1 }} aria-hidden>
        {name}
      </span>
    )
  }
  const Picture = PICTURES.get(name.toLowerCase()) ?? Settings
  return <Picture size={size} color={color} className={className} aria-hidden />
}
