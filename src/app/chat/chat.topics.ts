import type { ChatEntry, ChatMessage } from './chat-message';
import type { InboxEntry } from './chat-thread';

declare global {
  interface BusTopics {
    /** Adds a message to the conversation of this customer. */
    'chat:sendMsg': [message: ChatMessage, customerId: string];

    /**
     * Follows a conversation, newest messages only, for the side that reads it, and counts them as read. Ask on each
     * entering of the screen and end it on each leaving, or messages count as read that nobody has seen. A
     * conversation without messages has no answer: `ChatService.getTotalMsg` tells.
     */
    'chat:getMsgs': [customerId: string, role: 'user' | 'admin'];
    /** Oldest first, as in the next. */
    'chat:publishMsgs': [entries: ChatEntry[]];
    'chat:getMoreMsgs': [customerId: string];
    'chat:publishMoreMsgs': [entries: ChatEntry[]];
    'chat:noMoreMsgs': [];
    'chat:removeGetMsgsSubscription': [];

    /** The store's inbox from its beginning. */
    'chat:getLastMsgs': [];
    'chat:loadMoreMessagesForAdminHome': [];
    /** All that is loaded so far. */
    'chat:publishLastMsgs': [conversations: InboxEntry[]];
    'chat:msgsForAdminHomeLimitReached': [];

    /** Asks for the live count of what waits for this person: the store's messages, or for staff the customers'. */
    'chat:getUnreadMsgOfAdmin': [uid: string];
    'chat:publishUnreadMsgOfAdmin': [count: number];
    makeUnreadAdminMsgsZero: [];
  }
}
