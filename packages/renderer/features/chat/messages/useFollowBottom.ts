/** Keeps a list at its end while it grows, until the user scrolls up; back at the end it follows again. */
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'

const AT_END_PX = 4

export function useFollowBottom(list: RefObject<HTMLElement | null>) {
  const [isFollowing, setShown] = useState(true)
  // Observers must know at once, before React has drawn.
  const follows = useRef(true)
  const [setFollowing] = useState(() => (value: boolean) => {
    follows.current = value
    setShown(value)
    if (value) list.current?.scrollTo({ top: list.current.scrollHeight })
  })

  useLayoutEffect(() => {
    const box = list.current!
    const measure = () => ({ top: box.scrollTop, height: box.scrollHeight, boxHeight: box.clientHeight })
    const toEnd = () => box.scrollHeight - box.scrollTop - box.clientHeight
    let last = measure()

    function noteScroll() {
      const now = measure()
      // The top also goes up when the content shrinks or the box grows, and on a busy machine either may have changed back
      // since. A list holds still often enough for the user, also while it grows.
      const wentUp = now.top < last.top
      const isSteady = now.height === last.height && now.boxHeight === last.boxHeight
      if (wentUp && toEnd() > 1 && isSteady) setFollowing(false)
      else if (!wentUp && toEnd() < AT_END_PX && !follows.current) setFollowing(true)
      last = now
    }

    const listening = new AbortController()
    const options = { passive: true, signal: listening.signal }
    box.addEventListener('scroll', noteScroll, options)
    box.addEventListener(
      'wheel',
      ({ deltaY }) => deltaY < 0 && box.scrollTop > 0 && setFollowing(false),
      options,
    )
    // The box too: a card that opens below makes it lower, and a larger window can show all of the list.
    const sizes = new ResizeObserver(() => {
      if (!follows.current && toEnd() >= AT_END_PX) return
      setFollowing(true)
      // The scroll event of this move comes a frame later, when the list may have grown again.
      last = measure()
    })
    sizes.observe(box)
    sizes.observe(box.firstElementChild!)
    return () => {
      listening.abort()
      sizes.disconnect()
    }
  }, [list, setFollowing])

  return { isFollowing, setFollowing }
}
