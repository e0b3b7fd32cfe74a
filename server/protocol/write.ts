// Handles writes that a client sends over a channel. All writes of a message are stored, or none.
import type { Requester } from '../database/access.ts';
import { formatTimestamp } from '../database/clock.ts';
import type { CommitResult } from '../database/documents.ts';
import type { DatabaseGuard } from './guard.ts';
import { type SentWrite, parseWrites } from './messages.ts';
import type { Channel, Conversation } from './web-channel.ts';

export class WriteConversation implements Conversation {
  private readonly guard: DatabaseGuard;
  private readonly who: Requester;
  private readonly channel: Channel;
  private count = 0;

  constructor(guard: DatabaseGuard, who: Requester, channel: Channel) {
    this.guard = guard;
    this.who = who;
    this.channel = channel;
  }

  receive({ writes }: { writes?: SentWrite[] }): void {
    // The client expects a new token with each response, but only ever sends back the last one.
    const streamToken = Buffer.from(String(++this.count)).toString('base64');
    if (this.count === 1) {
      this.channel.send([{ streamId: this.channel.id, streamToken }]);
      return;
    }
    const result = this.guard.commit(this.who, parseWrites(writes));
    this.channel.send([{ streamToken, ...toCommitJson(result) }]);
  }
}

export const toCommitJson = ({ time, writes }: CommitResult) => ({
  writeResults: writes.map(({ updated, transforms }) => ({
    ...(updated !== undefined && { updateTime: formatTimestamp(updated) }),
    ...(transforms.length && { transformResults: transforms }),
  })),
  commitTime: formatTimestamp(time),
});
