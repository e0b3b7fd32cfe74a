const videoIdPattern = /^[\w-]+$/;
/** Matches youtu.be/ID, youtube.com/watch?v=ID, youtube.com/shorts/ID and similar links, also within an <iframe>. */
const videoLinkPattern =
  /(?:youtu\.be\/|youtube(?:-nocookie)?\.com\/(?:(?:embed|live|shorts|v|watch)\/|[^#]*[?&]v=))([\w-]{11})(?![\w-])/i;

/** Returns the ID of a YouTube video. The text may also be a link to the video. Returns undefined if it is neither. */
export function findYoutubeId(text: string): string | undefined {
  const trimmedText = text.trim();
  return videoIdPattern.test(trimmedText) ? trimmedText : videoLinkPattern.exec(trimmedText)?.[1];
}

/** Returns the address that opens a YouTube video. Some stores have saved a link instead of the video's ID. */
export const youtubeVideoUrl = (video: string): string =>
  `https://www.youtube.com/watch/${findYoutubeId(video) ?? video}`;
