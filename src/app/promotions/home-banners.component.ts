import { Component, computed, inject } from '@angular/core';
import { AsyncValue } from '../core/data/async-value';
import { BannerSliderComponent } from '../widgets/banner-slider/banner-slider.component';
import { BannerLinksService } from '../page-records/banner-links.service';
import {
  WidgetRecordsService,
  readNowAndAfterChanges,
} from '../page-records/widget-records.service';
import { noLink } from '../page-records/banner-link';
import { BannersService } from './banners.service';
import { sortBanners } from './home-banner';

/** The slides on the home page that the administrator manages in the app. Hidden while they are turned off. */
@Component({
  selector: 'app-home-banners',
  template: `
    @if (isActive.value() && slides().length) {
      <app-banner-slider [banners]="slides()" (clicked)="links.bannerLink($event)" />
    }
  `,
  styles: 'app-banner-slider { display: block; margin-block-end: 24px; }',
  imports: [BannerSliderComponent],
})
export class HomeBannersComponent {
  private readonly records = inject(WidgetRecordsService);
  private readonly service = inject(BannersService);
  protected readonly links = inject(BannerLinksService);

  protected readonly isActive = new AsyncValue(() =>
    this.records.retryUntilOnline(() => this.service.getBannersActiveStatus()),
  );
  private readonly banners = new AsyncValue(() =>
    this.records.retryUntilOnline(() => this.service.getBanners()),
  );
  protected readonly slides = computed(() =>
    sortBanners(this.banners.value() ?? []).flatMap(({ active = true, org, link = noLink }) =>
      active && org ? [{ image: { org }, link }] : [],
    ),
  );
  /** Whether there is certainly nothing to show; false while loading. */
  readonly isEmpty = computed(
    () => this.isActive.value() === false || (!!this.banners.value() && !this.slides().length),
  );

  constructor() {
    readNowAndAfterChanges(() => Promise.all([this.isActive.load(), this.banners.load()]));
  }
}
