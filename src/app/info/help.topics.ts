import type { HelpTopic } from './help-topic';

declare global {
  interface BusTopics {
    'help:getHelpData': [];
    'help:publishHelpData': [topics: HelpTopic[]];
  }
}
