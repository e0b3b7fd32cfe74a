import { Capacitor } from '@capacitor/core';
import { endStart } from './app/core/start-notice';
import { askAhead } from './app/page-records/ask-ahead';
import { environment } from './environments/environment';

function begin(): void {
  // The database's client comes first, so that the server's answers travel beside the rest of the program. A phone that
  // has the program already shows at once what it remembers, and asks later.
  const [file] = performance.getEntriesByName(import.meta.url) as PerformanceResourceTiming[];
  if (!Capacitor.isNativePlatform() && file?.transferSize !== 0) askAhead();

  import('./app/start').then(({ start }) => start()).catch(endStart);
}

// A store that answers only its own apps has to hear from the first question on who asks.
if (environment.firebase.appCheckKey) {
  void import('./app/core/app-check').then(({ nameApp }) => nameApp()).finally(begin);
} else begin();
