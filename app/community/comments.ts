import type { Comment } from '@contract/community'

/** Sent again for want of an answer, it may have come with the others meanwhile. */
export const withAdded = <One extends Comment>(comments: One[], added: One) =>
  comments.some(({ userId, updatedTime }) => userId === added.userId && updatedTime === added.updatedTime)
    ? comments
    : [...comments, added]
