/**
 * Whether the last part of a download URL, after `/o/`, can be the path of a picture. The files of forms are excluded: browsers
 * also show a picture that was uploaded as a document, and nobody has checked how large it is. `isStored` in `firestore.rules`
 * accepts the same URLs.
 */
export const isPicturePath = (path: string): boolean =>
  /^[\w.]+((%2F|\?)[\w%?=&.~!*()-]+)?$/.test(path) && !path.startsWith('forms%2F');
