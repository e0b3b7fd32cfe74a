import type { AddressImageUpload } from '../core/image-upload';
import type { BroadcastMessage } from './broadcast-message';
import type { ChatMessage } from './chat-message';

declare global {
  interface BusTopics {
    'media:addChatImage': [
      customerId: string,
      message: ChatMessage,
      pictures: AddressImageUpload[],
    ];
    /** Sends the pictures of a stored message that the store still waits for. */
    'media:resumeChatImage': [
      customerId: string,
      messageId: string,
      pictures: AddressImageUpload[],
    ];
    /** The message is stored: until it is published, its sender can show these. */
    'media:showUnsavedImages': [messageId: string, pictures: AddressImageUpload[]];
    'media:chatImageSuccess': [];
    /** Ends the wait. The person has been told when a picture itself was at fault. */
    'media:chatImageFailure': [];

    'media:broadcastMessage': [pictures: AddressImageUpload[], message: BroadcastMessage];
    'media:broadcastMessageSuccess': [];
    'media:broadcastMessageFailure': [];

    /** Asks for the newest broadcast, by which `hoursToNextBroadcast` decides. */
    'media:PermissionToBroadcast': [];
    'media:PermissionToBroadcastSuccess': [newest?: BroadcastMessage];
    'media:PermissionToBroadcastFailure': [message: string];
  }

  interface StoredValues {
    /** Pictures that this phone has sent, by message, until the message is published (then null). */
    unsavedImages: Record<string, AddressImageUpload[] | null>;
  }
}
