import {
  afterNextRender,
  Component,
  computed,
  ElementRef,
  inject,
  Injector,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { IonTextarea } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  bulbOutline,
  chatboxEllipsesOutline,
  hammerOutline,
  imagesOutline,
  informationCircleOutline,
} from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { SpezcontentComponent } from '../../../components/spezifikationen/spezcontent.component';
import { type Answer, isYesNo, lacksRemark } from './answers';

addIcons({ bulbOutline, chatboxEllipsesOutline, hammerOutline, imagesOutline });
addIcons({ informationCircleOutline });

export type QuestionAction = 'sto' | 'photo' | 'tips' | 'comment';

/** One question of a task with its answer, which it changes in place. */
@Component({
  selector: 'task-question',
  imports: [BarButtonComponent, IonTextarea, SpezcontentComponent, TranslatePipe],
  template: `
    @let each = answer();
    @let question = each.question;
    <h2>
      {{ question.name }}
      @if (question.pflicht) {
        <span class="must">*</span>
      }
    </h2>
    <div [attr.inert]="each.bt ? '' : null">
      @if (yesNo()) {
        <div class="choice" role="group" [attr.aria-label]="question.name">
          @for (choice of CHOICES; track choice.value) {
            <button
              type="button"
              [class]="each.spez.value === choice.value ? choice.state : ''"
              [attr.aria-pressed]="each.spez.value === choice.value"
              (click)="checkCheck(choice.value)"
            >
              {{ choice.label | translate }}
            </button>
          }
        </div>
      } @else {
        <dynamic-content [spez]="each.spez" />
      }
      @if (each.bem || remarking() || lacks()) {
        <ion-textarea
          #remark
          fill="outline"
          [autoGrow]="true"
          [rows]="1"
          [class.ion-invalid]="lacks()"
          [class.ion-touched]="lacks()"
          [errorText]="'ACTIVITIES.EDIT.message1' | translate"
          [placeholder]="'GENERAL.ALERTS.placehoderremark' | translate"
          [attr.aria-label]="('GENERAL.ALERTS.remark' | translate) + ': ' + question.name"
          [value]="each.bem"
          (ionInput)="each.bem = $event.detail.value ?? ''"
        />
      }
    </div>
    <div class="actions">
      <bar-button
        icon="chatbox-ellipses-outline"
        [label]="'GENERAL.ALERTS.remark' | translate"
        [disabled]="each.bt"
        (do)="changeBM()"
      />
      <bar-button
        icon="images-outline"
        state="gc"
        [label]="'REGISTER.photos' | translate"
        [count]="each.bilder"
        [disabled]="each.bt"
        (do)="do.emit('photo')"
      />
      @if (faults()) {
        <bar-button
          icon="hammer-outline"
          state="rc"
          [label]="'STO.malfunction' | translate"
          [count]="each.sto"
          (do)="do.emit('sto')"
        />
      }
      @if (tips()) {
        <bar-button
          icon="bulb-outline"
          [label]="'GENERAL.ALERTS.tips' | translate"
          [disabled]="each.bt"
          (do)="do.emit('tips')"
        />
      }
      @if (question.kommentar) {
        <bar-button
          icon="information-circle-outline"
          [label]="'GENERAL.ALERTS.comment' | translate"
          (do)="do.emit('comment')"
        />
      }
    </div>
  `,
  styles: `
    :host {
      display: block;
      border: 1px solid var(--ion-border-color);
      border-radius: 12px;
      padding: 12px 12px 4px;
      background: var(--surface);
    }
    :host(.no) {
      border: 3px solid var(--status-red);
      padding: 10px 10px 2px;
    }
    h2 {
      margin: 0 0 8px;
      font-size: 1.0625rem;
      font-weight: 600;
      overflow-wrap: anywhere;
      hyphens: auto;
    }
    .must {
      color: var(--ion-color-danger);
      font-weight: 700;
    }
    .choice {
      display: flex;
      gap: 12px;
      margin-bottom: 8px;
    }
    .choice button {
      flex: 1;
      min-height: 56px;
      border: 2px solid var(--text-2);
      border-radius: 10px;
      background: var(--status-colour, transparent);
      color: var(--status-text, inherit);
      font: inherit;
      font-size: 1.125rem;
      font-weight: 600;
    }
    .choice button::first-letter {
      text-transform: uppercase;
    }
    dynamic-content + ion-textarea {
      margin-top: 8px;
    }
    /* What was answered can still be read. */
    [inert] {
      opacity: 0.85;
    }
    .actions {
      display: flex;
      flex-wrap: wrap;
    }
  `,
  host: { '[class.no]': "answer().spez.value === 'nein' && yesNo()" },
})
export class TaskQuestionComponent {
  readonly answer = input.required<Answer>();
  /** What the user can do besides answering. */
  readonly faults = input(false);
  readonly tips = input(false);

  readonly do = output<QuestionAction>();

  protected readonly CHOICES = [
    { value: 'ja', label: 'GENERAL.BUTTONS.yes', state: 'gc' },
    { value: 'nein', label: 'GENERAL.BUTTONS.no', state: 'rc' },
  ];
  protected readonly remarking = signal(false);

  protected readonly yesNo = computed(() => isYesNo(this.answer().question));
  protected readonly lacks = computed(() => lacksRemark(this.answer()));

  private readonly remark = viewChild('remark', { read: ElementRef<HTMLIonTextareaElement> });
  private readonly injector = inject(Injector);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  show(): void {
    this.element.scrollIntoView({ block: 'center' });
  }

  /** The keyboard is there at once. */
  protected changeBM(): void {
    this.remarking.set(true);
    const focus = () => setTimeout(() => this.remark()?.nativeElement.setFocus());
    afterNextRender(focus, { injector: this.injector });
  }

  /** A second tap takes the answer back. */
  protected checkCheck(value: string): void {
    const { spez } = this.answer();
    spez.value = spez.value === value ? '' : value;
  }
}
