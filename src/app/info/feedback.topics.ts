import type { Feedback } from './feedback';

declare global {
  interface BusTopics {
    /** The pictures are data URLs. */
    'feedback:sendFeedback': [description: string, pictures: string[]];
    'feedback:sendFeedbackSuccess': [];
    'feedback:sendFeedbackFailure': [];
    'feedback:getFeedbacks': [];
    /** Newest first. */
    'feedback:publishFeedbacks': [feedbacks: (Feedback & { id: string })[]];
  }
}
