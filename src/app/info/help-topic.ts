/** A video that explains something to the staff, `help/{id}`. */
export interface HelpTopic {
  /** Position in the list. */
  order: number;
  title: string;
  /** Id of the video on YouTube. */
  videoId: string;
}
