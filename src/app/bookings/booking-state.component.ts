import { Component, computed, input } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { TranslateWordPipe } from '../core/language/pipes/translate-word.pipe';
import type { BookingStatus } from '../../../common/booking.ts';

const badgeClasses: Record<BookingStatus, string> = {
  pending: 'warn',
  accepted: 'info',
  claimed: 'info',
  completed: 'good',
  rejected: 'bad',
};

@Component({
  selector: 'app-booking-state',
  template: `<ion-badge class="state" [class]="badgeClass()">{{
    status() | translateWord
  }}</ion-badge>`,
  imports: [IonBadge, TranslateWordPipe],
})
export class BookingStateComponent {
  readonly status = input.required<BookingStatus>();
  protected readonly badgeClass = computed(() => badgeClasses[this.status()]);
}
