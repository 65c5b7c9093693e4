import { ModuleSwitchComponent } from '../../components/modals/auswahlmodul/module-switch.component';
import { HomeButtonComponent } from './home-button.component';
import { PictureBadgeComponent } from './picture-badge.component';
import { SelectAllComponent } from './select-all.component';

/** What the bars and lists of all list pages have in common: `imports: [LIST_PARTS, …]`. */
export const LIST_PARTS = [
  HomeButtonComponent,
  ModuleSwitchComponent,
  PictureBadgeComponent,
  SelectAllComponent,
] as const;
