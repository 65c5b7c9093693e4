import { AuswahlfeldhelperComponent } from './helpers/auswahlfeldhelper/auswahlfeldhelper.component';
import { DateTimePickerComponent } from './helpers/datum/datetimepicker.component';
import { SelectComponent } from './helpers/select/select.component';
import { FilterMultiplePipe } from './pipes/filter-multiple.pipe';
import { FilterPipe } from './pipes/filter.pipe';
import { OrderByPipe } from './pipes/order-by.pipe';

/** What the templates of pages are built from: `imports: [SHARED, …]`. */
export const SHARED = [
  AuswahlfeldhelperComponent,
  DateTimePickerComponent,
  FilterMultiplePipe,
  FilterPipe,
  OrderByPipe,
  SelectComponent,
] as const;
