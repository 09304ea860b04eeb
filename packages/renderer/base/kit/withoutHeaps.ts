/** No script puts as many marks on one letter, and the page takes minutes to draw some ten thousand. */
const HEAP_OF_MARKS = /([\p{M}\p{Cf}]{20})[\p{M}\p{Cf}]+/gu

export const withoutHeaps = (text: string): string => text.replace(HEAP_OF_MARKS, '$1')
