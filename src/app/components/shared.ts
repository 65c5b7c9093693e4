import { AuswahlfeldhelperComponent } from './helpers/auswahlfeldhelper/auswahlfeldhelper.component';
import { CodeRowComponent } from './helpers/code/code-row.component';
import { DateTimePickerComponent } from './helpers/datum/datetimepicker.component';
import { NumberFieldDirective } from './helpers/feld/number-field.directive';
import { FragenComponent } from './helpers/fragen/fragen.component';
import { CategoriesComponent } from './helpers/kategorien/categories.component';
import { SelectComponent } from './helpers/select/select.component';
import { SpezcontentComponent } from './helpers/spezifikationen/spezcontent.component';
import { SpezifikationenComponent } from './helpers/spezifikationen/spezifikationen.component';
import { FilterMultiplePipe } from './pipes/filter-multiple.pipe';
import { FilterPipe } from './pipes/filter.pipe';
import { OrderByPipe } from './pipes/order-by.pipe';

/** What the templates of pages are built from: `imports: [SHARED, …]`. */
export const SHARED = [
  AuswahlfeldhelperComponent,
  CategoriesComponent,
  CodeRowComponent,
  DateTimePickerComponent,
  FilterMultiplePipe,
  FilterPipe,
  FragenComponent,
  NumberFieldDirective,
  OrderByPipe,
  SelectComponent,
  SpezcontentComponent,
  SpezifikationenComponent,
] as const;
