/** The page's entry. */
import '../styles/base.css'
import '../kit/kit.css'
import { createRoot } from 'react-dom/client'
import { ToastHost } from '../kit/ToastHost.tsx'

const root = document.getElementById('root')
if (!root) throw new Error('Root element not found')
createRoot(root).render(<ToastHost />)
