import type { NewMessage } from './chat-message';

declare global {
  interface BusTopics {
    /** Something has happened that this customer's chat should mention. */
    'chat:sendMsg': [message: NewMessage, customerId: string];
  }
}
