/** Keeps a list at its end while it grows, until the user scrolls up; back at the end it follows again. */
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'

const AT_END_PX = 4
const KEYS_UP = ['ArrowUp', 'PageUp', 'Home']

/**
 * The list also goes up when its content shrinks or its box grows, and either may have changed back before anybody is told.
 * So an unseen twin, `.message-list__twin`, scrolls as far: the browser moves both alike, the user only the list.
 */
export function useFollowBottom(list: RefObject<HTMLElement | null>, twin: RefObject<HTMLElement | null>) {
  const [isFollowing, setShown] = useState(true)
  // Observers must know at once, before React has drawn.
  const follows = useRef(true)
  const [setFollowing] = useState(() => (value: boolean) => {
    follows.current = value
    setShown(value)
    const box = list.current
    if (!box) return
    // At the end the browser must not hold on to a row in sight: that would move the list without its twin.
    box.style.overflowAnchor = value ? 'none' : 'auto'
    if (value) box.scrollTop = box.scrollHeight
    twin.current!.scrollTop = box.scrollTop
  })

  const [followAtEnd] = useState(() => () => {
    if (list.current && isAtEnd(list.current)) setFollowing(true)
  })

  useLayoutEffect(() => {
    const box = list.current!

    function noteScroll() {
      const movedBy = box.scrollTop - twin.current!.scrollTop
      if (!follows.current) setFollowing(movedBy > 0 && isAtEnd(box))
      // Their ends may be rounded differently.
      else if (movedBy < -1) setFollowing(false)
      else if (!isAtEnd(box)) setFollowing(true)
    }

    const listening = new AbortController()
    const options = { passive: true, signal: listening.signal }
    // A smooth scroll that has only begun, or a drag of the scrollbar, would be undone by the next growth.
    const letGo = () => box.scrollTop > 0 && setFollowing(false)
    box.addEventListener('scroll', noteScroll, options)
    box.addEventListener('wheel', ({ deltaY }) => deltaY < 0 && letGo(), options)
    box.addEventListener('keydown', ({ key }) => KEYS_UP.includes(key) && letGo(), options)
    // The browser glides to where the end was when the key went down.
    box.addEventListener(
      'keydown',
      ({ key, shiftKey, target }) => key === 'End' && !shiftKey && target === box && setFollowing(true),
      options,
    )
    box.addEventListener(
      'pointerdown',
      ({ target, offsetX }) => target === box && offsetX >= box.clientWidth && letGo(),
      options,
    )
    // The box too: a card that opens below makes it lower, and a larger window can show all of the list.
    const sizes = new ResizeObserver(() => {
      noteScroll()
      if (follows.current) setFollowing(true)
      else followAtEnd()
    })
    sizes.observe(box)
    sizes.observe(box.firstElementChild!)
    return () => {
      listening.abort()
      sizes.disconnect()
    }
  }, [list, twin, setFollowing, followAtEnd])

  return { isFollowing, setFollowing, followAtEnd }
}

export const isAtEnd = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) =>
  scrollHeight - scrollTop - clientHeight < AT_END_PX
