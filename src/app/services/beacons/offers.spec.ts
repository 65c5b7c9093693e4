import { mergedOffers, offersOf, type OffersReply } from './offers';

const akt = (id: number | string) => ({ id, typ: 'tk' }) as never;
const tour = (id: number, datum: string) => ({ id, datum }) as never;

const first: OffersReply = {
  akt: [akt(1), akt('2')],
  aktrma: [tour(7, '2027-01-01'), tour(7, '2027-01-02')],
  aktrmad: [
    { ref: '7', datumref: '2027-01-02', id: '71' },
    { ref: 7, datumref: '2027-01-01', id: 70 },
    { ref: 8, datumref: '2027-01-01', id: 80 },
  ],
};
const second: OffersReply = { akt: [akt(2), akt(3)], aktrma: [tour(7, '2027-01-02')] };

it('lists what is due at two locations at the first one, each date of a tour by itself', () => {
  const [at1, at2] = [offersOf(1, first), offersOf(2, second)];
  const refs = ({ akt, rma }: ReturnType<typeof mergedOffers>) => ({
    akt: akt.map(({ id, ref }) => [id, ref]),
    rma: rma.map(({ datumsql, ref, detail }) => [datumsql, ref, detail]),
  });
  const none = new Set<number>();
  expect(refs(mergedOffers([at1, at2], none))).toEqual({
    akt: [
      [1, 1],
      [2, 1],
      [3, 2],
    ],
    rma: [
      ['2027-01-01', 1, [70]],
      ['2027-01-02', 1, [71]],
    ],
  });
  // out of range, the first one leaves the second what is due there too
  expect(refs(mergedOffers([at2], none)).akt).toEqual([
    [2, 2],
    [3, 2],
  ]);
  // a tour is on the device with all that belongs to it
  const taken = refs(mergedOffers([at1], new Set([1, 70])));
  expect(taken).toEqual({ akt: [[2, 1]], rma: [['2027-01-02', 1, [71]]] });
});
