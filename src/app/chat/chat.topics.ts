import type { NewMessage } from './chat-message';

declare global {
  interface BusTopics {
    /** Something has happened that the conversation of this customer tells. */
    'chat:sendMsg': [message: NewMessage, customerId: string];
  }
}
