import type { NewMessage } from './chat-message';

declare global {
  interface BusTopics {
    /** Asks `ChatService` to add a message to this customer's chat. */
    'chat:sendMsg': [message: NewMessage, customerId: string];
  }
}
