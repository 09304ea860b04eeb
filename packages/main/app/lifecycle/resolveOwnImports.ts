/**
 * For every import Node asks the disk where the file lies, looks for its package in each folder above, and reads there
 * which kind of module it is. Our own imports tell all of that by themselves, and without those questions the core loads
 * in two thirds of the time.
 */
import { registerHooks } from 'node:module'

const folders = new Map<string, string>()

const ownModule = (url: string) => ({ url, format: 'module-typescript', shortCircuit: true })

registerHooks({
  resolve(specifier, context, next) {
    if (/^\..+\.ts$/.test(specifier)) return ownModule(new URL(specifier, context.parentURL).href)
    const [, name, path] = /^(@larkspan\/[^/]+\/)(.+\.ts)$/.exec(specifier) ?? []
    if (!name || !path) return next(specifier, context)
    const folder = folders.get(name)
    if (folder) return ownModule(folder + path)
    const found = next(specifier, context)
    folders.set(name, found.url.slice(0, -path.length))
    return found
  },
})
