import { type ReactNode, useEffect, useRef, useState } from 'react'

const BLOCK_ROWS = 20

interface RowsProps<Item> {
  items: Item[]
  rowHeight: number
  /** Selects the element around them that scrolls. */
  scroller: string
  children(item: Item): ReactNode
}

/**
 * A long list inside something that scrolls as a whole. Its rows are drawn block by block as they come near, so a folder
 * of 20,000 new files costs no more than what is on screen; a row that is drawn may grow.
 */
export function RowsOnApproach<Item>({ items, ...rest }: RowsProps<Item>) {
  const starts = Array.from(
    { length: Math.ceil(items.length / BLOCK_ROWS) },
    (_, block) => block * BLOCK_ROWS,
  )
  return starts.map((start) => (
    <Block key={start} isFirst={start === 0} items={items.slice(start, start + BLOCK_ROWS)} {...rest} />
  ))
}

function Block<Item>({
  items,
  rowHeight,
  scroller,
  isFirst,
  children,
}: RowsProps<Item> & { isFirst: boolean }) {
  const placeholder = useRef<HTMLDivElement>(null)
  const [isNear, setNear] = useState(isFirst)
  useEffect(() => {
    const element = placeholder.current
    if (!element) return
    const observer = new IntersectionObserver(
      (seen) => seen.some((each) => each.isIntersecting) && setNear(true),
      {
        root: element.closest(scroller),
        rootMargin: '400px',
      },
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [scroller])
  return isNear ? items.map(children) : <div ref={placeholder} style={{ height: items.length * rowHeight }} />
}
