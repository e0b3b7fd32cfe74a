import type { Db, Doc, Fields } from './db.ts';

export type SearchRecord = Fields & { objectID: string };

/** The regions of every category, subcategory and brand, by its id. */
export type PlaceRegions = Map<string, string[]>;

interface Place {
  regionId?: string[];
}

/** A subcategory is offered where its category is. */
export async function readPlaceRegions(db: Db): Promise<PlaceRegions> {
  const [categories, brands] = await Promise.all([
    db.query<Place>('categories'),
    db.query<Place>('brands'),
  ]);
  const regions: PlaceRegions = new Map(
    [...categories, ...brands].map(({ id, data }) => [id, data.regionId ?? []]),
  );
  await Promise.all(
    categories.map(async (category) => {
      for (const { id } of await db.query(`${category.path}/subcategories`)) {
        regions.set(id, category.data.regionId ?? []);
      }
    }),
  );
  return regions;
}

/** What the search engines keep of a product, or of an option (`products/{parent}/options/{id}`). */
export function searchRecord({ id, path, data }: Doc, regions: PlaceRegions): SearchRecord {
  const [, product, below] = path.split('/');
  const regionsOf = (places: unknown) => [
    ...new Set(
      ((places as string[] | undefined) ?? []).flatMap((place) => regions.get(place) ?? []),
    ),
  ];
  return {
    ...data,
    objectID: id,
    id,
    ptype: below ? 'child' : 'parent',
    ...(below && { parentId: product }),
    categoryRegions: regionsOf(data['categories']),
    brandRegions: regionsOf(data['brands']),
  };
}
