import type { Db } from '../db/db.service';
import { qb } from '../db/statements';

export interface BarcodeElement {
  id: number;
  name: string;
  objekt_id: number;
  anlage_id: number;
  teil_id: number;
  raum_id: number;
}

const NOTHING: BarcodeElement = {
  id: 0,
  name: '',
  objekt_id: 0,
  anlage_id: 0,
  teil_id: 0,
  raum_id: 0,
};

/** The installation, else the component, with this code; or the room or floor. `id` 0 is none. */
export async function getElementbyBarcode(
  db: Db,
  code: string,
  typ: 'anlage' | 'raum',
): Promise<BarcodeElement> {
  if (!code) return NOTHING;
  if (typ === 'raum') {
    const { rows } = await db.query(
      qb
        .selectFrom('vrk_raumbuch')
        .select(['id', 'bezeichnung as name', 'objekt_id'])
        .where('barcode', '=', code),
    );
    return found(rows[0], 'raum_id');
  }
  const anlagen = await db.query(
    qb.selectFrom('vrk_anlagen').select(['id', 'name', 'objekt_id']).where('barcode', '=', code),
  );
  if (anlagen.rows.length) return found(anlagen.rows[0], 'anlage_id');
  const teile = await db.query(
    qb
      .selectFrom('vrk_anlagen_teile as teil')
      .innerJoin('vrk_anlagen as anlage', 'anlage.id', 'teil.anlage_id')
      .select(['teil.id', 'teil.bezeichnung as name', 'anlage.objekt_id'])
      .where('teil.barcode', '=', code),
  );
  return found(teile.rows[0], 'teil_id');
}

function found(
  row: { id: number; name: string | null; objekt_id: number } | undefined,
  key: 'anlage_id' | 'teil_id' | 'raum_id',
): BarcodeElement {
  return row ? { ...NOTHING, ...row, name: row.name ?? '', [key]: row.id } : NOTHING;
}
