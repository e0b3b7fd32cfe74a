import { Component, DestroyRef, inject } from '@angular/core';
import { BookingListComponent } from '../../booking-list.component';
import { BookingService } from '../../booking.service';

/** The customer's own bookings. */
@Component({
  selector: 'app-user-bookings',
  template: `
    <app-booking-list
      title="SIDEMENU.my_bookings"
      details="user-booking-details"
      [bookings]="bookings()"
      [load]="load"
    />
  `,
  imports: [BookingListComponent],
})
export default class UserBookingsPage {
  private readonly service = inject(BookingService);
  protected readonly bookings = this.service.userBookings;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.service.userBookingsSub());
  }

  protected readonly load = () => this.service.getUserBookings();
}
