import { type Signal, inject, signal } from '@angular/core';
import type { Widget } from '../page-records/widget';
import { readNowAndAfterChanges } from '../page-records/widget-records.service';
import { WidgetsService } from './widgets.service';

/** Loads a widget. Undefined until it is loaded, null if it doesn't exist. Call it in a field: it needs an injection context. */
export function loadWidget(widgetID: Signal<string>): Signal<Widget | null | undefined> {
  const widgets = inject(WidgetsService);
  const data = signal<Widget | null | undefined>(undefined);
  readNowAndAfterChanges(async () => data.set((await widgets.getWidgetData(widgetID())) ?? null));
  return data.asReadonly();
}
