import { type Signal, inject, signal } from '@angular/core';
import type { Widget } from '../page-records/widget';
import { readNowAndAfterChanges } from '../page-records/widget-records.service';
import { WidgetsService } from './widgets.service';

/** For a block's fields: its widget. Undefined until it is read, null when there is none. */
export function loadWidget(widgetID: Signal<string>): Signal<Widget | null | undefined> {
  const widgets = inject(WidgetsService);
  const data = signal<Widget | null | undefined>(undefined);
  readNowAndAfterChanges(async () => data.set((await widgets.getWidgetData(widgetID())) ?? null));
  return data.asReadonly();
}
