/** "Can you upload it?", "How do I make it blink?" */
export const ORDER_AS_QUESTION =
  /\b(?:can|could|will|would|won't|shall|should|may|might|please|possible|mind)\b|^(?:(?:and|so) )?(?:how (?:do|to|about)|what about|why (?:not|don't))\b|能|可以|可否|会不会|要不|帮|请|把|再|怎么|如何|不如|为什么不|为何不|[好行]吗|吧/i
