/** A film that shows the staff how something is done, `help/{id}`. */
export interface HelpTopic {
  /** Its place in the list. */
  order: number;
  title: string;
  /** Of YouTube. */
  videoId: string;
}
