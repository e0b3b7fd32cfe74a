import { Component, computed, inject, input, signal } from '@angular/core';
import { idFieldByListType, isForRegion } from '../../../common/home.ts';
import { CategoryGridComponent, type Tile } from './category-grid/category-grid.component';
import { SectionSkeletonComponent } from './section-skeleton.component';
import { readNowAndAfterChanges } from '../page-records/widget-records.service';
import { WidgetsService } from './widgets.service';

/** Shows the categories, brands or services of a widget. Without any, the heading is hidden too. */
@Component({
  selector: 'app-widget-tiles',
  template: `
    @if (!tiles()) {
      <app-section-skeleton />
    } @else if (tiles()?.length) {
      <app-category-grid [list]="tiles()!" [listType]="listType()" [title]="widgetTitle()" />
    }
  `,
  imports: [CategoryGridComponent, SectionSkeletonComponent],
})
export class WidgetTilesComponent {
  readonly widgetID = input.required<string>();
  /** Also the name of the collection that contains the records. */
  readonly listType = input.required<keyof typeof idFieldByListType>();
  readonly widgetTitle = input('');
  readonly regionId = input('');

  private readonly widgets = inject(WidgetsService);
  private readonly loadedTiles = signal<(Tile & { regionId?: string[] })[] | undefined>(undefined);
  protected readonly tiles = computed(() =>
    this.loadedTiles()?.filter((tile) => isForRegion(tile, this.regionId())),
  );

  constructor() {
    readNowAndAfterChanges(() => this.readTiles());
  }

  private async readTiles(): Promise<void> {
    const listType = this.listType();
    const widget = await this.widgets.getWidgetData(this.widgetID());
    const ids = widget?.[idFieldByListType[listType]] ?? [];
    const records = await Promise.all(
      ids.map((id) => this.widgets.getCBSDataFromId<Tile>(id, listType)),
    );
    this.loadedTiles.set(records.filter((record) => record !== null));
  }
}
