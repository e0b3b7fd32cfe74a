import { askAhead } from './app/widgets/ask-ahead';

const retryAfter = 3000;

// The database's client comes first, so that the store's answers travel beside the rest of the program.
askAhead();

import('./app/start').catch(() => {
  document.getElementById('no-line')!.hidden = false;
  setTimeout(() => location.reload(), retryAfter);
});
