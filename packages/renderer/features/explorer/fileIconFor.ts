import { Braces, File, FileArchive, FileCode, FileImage, FileText, type LucideIcon } from 'lucide-react'

const ICONS: [LucideIcon, RegExp][] = [
  [FileImage, /^(png|jpe?g|gif|bmp|webp|ico|svg)$/],
  [Braces, /^json$/],
  [FileText, /^(md|txt|log|ya?ml|toml|ini|cfg|conf)$/],
  [FileArchive, /^(zip|tar|gz|rar|7z)$/],
  [FileCode, /^(ino|c|h|cpp|hpp|cc|cxx|py|[jt]sx?|rs|go|java|kt|css|html|sh|bat|ps1)$/],
]

export function fileIconFor(name: string): LucideIcon {
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  return ICONS.find(([, extensions]) => extensions.test(extension))?.[0] ?? File
}
