import { BadRequest, type CallRequest, RawReply, statusOnly } from './call.ts';
import { pdf } from '../portfolio/documents.ts';
import { PLANS, RULES_PAGE } from '../portfolio/plans.ts';

/** The names of a record's documents, by which both calls count. Only buildings have some. */
function documentsOf(params: URLSearchParams): string[] {
  const names = params.get('typ') === 'gebaeude' ? PLANS[Number(params.get('id'))] : undefined;
  return (names ?? []).filter((name) => name.endsWith(`.${params.get('extension')}`));
}

export const documents = {
  getDocuments({ params, note }: CallRequest) {
    const elemente = documentsOf(params);
    note(`${elemente.length} documents`);
    return { elemente };
  },

  /** The document at this place in the list, made when it is asked for. */
  getDoc: statusOnly(({ params, note }) => {
    const name = documentsOf(params)[Number(params.get('pos'))];
    if (!name) throw new BadRequest('there is no such document');
    note(name);
    return name === RULES_PAGE.name
      ? new RawReply(RULES_PAGE.content, 'text/html; charset=utf-8')
      : new RawReply(pdf(`${name}\n\nStadt Wernstadt`), 'application/pdf');
  }),
};
