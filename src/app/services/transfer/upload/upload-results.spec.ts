import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';

import de from '../../../../assets/i18n/de.json';
import { type Holder, named, uploadMessage, UploadResults } from './upload-results';

it('tells each reason once, and where that waits which holds back the rest', () => {
  const room: Holder = { kind: 'raeume', id: 1, name: 'Keller', list: 'GENERAL.FM.rooms' };
  const unit: Holder = { kind: 'anlagen', id: 1, name: 'Kessel', list: 'ANLAGEN.units' };
  const results = new UploadResults();
  const why = 'Ihre Anmeldung ist abgelaufen.';
  results.set({ kind: 'ticket', id: 1, name: 'Umzug <1>' }, { is: 'refused', why });
  results.failed(new Error(why));
  results.set({ kind: 'stoerungen', id: 2, name: 'Laut' }, { is: 'sent', online_id: 7 });
  results.set(
    { kind: 'stoerungen', id: 1, name: 'Leck' },
    {
      is: 'held',
      why: 'placefirst',
      by: [unit],
    },
  );
  results.set(unit, { is: 'held', why: 'placefirst', by: [room] });
  results.set(room, { is: 'unclear' });
  const floor = { id: 2, bezeichnung: 'Erdgeschoss', geschoss: 0 };
  results.set(named('raeume', floor), { is: 'unclear' });

  TestBed.configureTestingModule({ providers: [provideTranslateService({ lang: 'de' })] });
  const translate = TestBed.inject(TranslateService);
  translate.setTranslation('de', de);
  expect(uploadMessage(translate, results, 1).split('<br><br>')).toEqual([
    '1 Eintrag ist hochgeladen. Was fehlt, ist noch auf dem Gerät.',
    `${why}<br>Ticket Umzug &lt;1&gt;`,
    'Der Server hat nicht alles bestätigt: Raum Keller, Etage Erdgeschoss',
    'Der Ort dazu ist noch nicht hochgeladen: Störung Leck, Anlage Kessel<br>In „Räume“ wartet: Raum Keller',
  ]);
  // asked about it all, nobody needs to read it again
  results.keep();
  expect(uploadMessage(translate, results, 0)).toBe(
    `Die Einträge sind noch auf dem Gerät.<br><br>${why}`,
  );
});
