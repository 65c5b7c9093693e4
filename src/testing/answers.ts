import { TestBed } from '@angular/core/testing';

import { OverlaysService } from '../app/services/screen/overlays.service';

/** Somebody who agrees, and whose own work stays. */
const YES = ['noch einmal senden', 'ist derselbe', 'ja', 'meins behalten', 'trotzdem hochladen'];

/** Gives questions with several answers the one with this text, and collects them. */
export function answering(given?: () => string, asked: string[] = []): string[] {
  vi.spyOn(TestBed.inject(OverlaysService), 'choose').mockImplementation(
    async (text, _header, answers) => {
      asked.push(text);
      const answer = given?.() ?? answers.find((each) => YES.includes(each))!;
      expect(answers).toContain(answer);
      return answers.indexOf(answer);
    },
  );
  return asked;
}
