import { Component, DestroyRef, inject } from '@angular/core';
import { BookingListComponent } from '../../booking-list.component';
import { BookingService } from '../../booking.service';

/** The bookings of a vendor's own services. */
@Component({
  selector: 'app-vendor-booking-orders',
  template: `
    <app-booking-list
      title="SIDEMENU.booking_orders"
      details="vendor-booking-order-details"
      [showPayment]="true"
      [bookings]="bookings()"
      [load]="load"
    />
  `,
  imports: [BookingListComponent],
})
export default class VendorBookingOrdersPage {
  private readonly service = inject(BookingService);
  protected readonly bookings = this.service.allBookings;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.service.allBookingsSub());
  }

  protected readonly load = () => this.service.getAllBookings();
}
