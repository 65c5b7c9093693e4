import { Component } from '@angular/core';

import { QsRatingFrameComponent, RATING_PROVIDERS } from './qs-rating-frame.component';

/** The rooms of a service check. */
@Component({
  selector: 'app-qs-rbewertung',
  imports: [QsRatingFrameComponent],
  template: '<qs-rating-frame typ="rb" />',
  providers: RATING_PROVIDERS,
})
export class QsRbewertungPage {}
