import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { volumeHighOutline, volumeMuteOutline } from 'ionicons/icons';

import { ReaderSound } from '../../services/rfid/reader-sound.service';
import { BarButtonComponent } from '../bar/bar-button.component';

addIcons({ volumeHighOutline, volumeMuteOutline });

/** Switches the sound for new tags. It stands in a bottom bar. */
@Component({
  selector: 'sound-button',
  imports: [BarButtonComponent, TranslatePipe],
  template: `
    <bar-button
      [icon]="sound.useton() ? 'volume-high-outline' : 'volume-mute-outline'"
      [label]="(sound.useton() ? 'INVENTORY.soundon' : 'INVENTORY.soundoff') | translate"
      (do)="sound.changeTon()"
    />
  `,
  styles: ':host { display: contents }',
})
export class SoundButtonComponent {
  protected readonly sound = inject(ReaderSound);
}
