import { getPictureSize } from '@singletons/picture-size';

let lastMap = 0;

/**
 * Keeps the areas of image maps where their pictures show what they lead to: authors measure them on the picture as large as they see it.
 * Maps get names of their own, since other texts of the page may have one of the same name. Pictures that share one are equally large.
 */
export function fitImageMaps(content: HTMLElement): void {
    const maps = new Map<string, HTMLMapElement>();
    for (const map of content.querySelectorAll('map')) {
        const name = `#${map.name}`;
        if (!maps.has(name)) {
            maps.set(name, map);
            map.name = `core-map-${++lastMap}`;
        }
    }
    const followed = new Set<HTMLMapElement>();
    for (const image of content.querySelectorAll<HTMLImageElement>('img[usemap]')) {
        const map = maps.get(image.useMap);
        if (map) {
            image.useMap = `#${map.name}`;
            if (!followed.has(map)) {
                followed.add(map);
                image.addEventListener('load', () => void followWidth(image, map), { once: true });
            }
        }
    }
}

async function followWidth(image: HTMLImageElement, map: HTMLMapElement): Promise<void> {
    const { width: given } = image.style;
    const width = given.endsWith('px') ? parseFloat(given) : (await getPictureSize(image)).width;
    const areas = [...map.querySelectorAll('area')].map((area) => ({ area, coords: area.coords.match(/-?[\d.]+/g) ?? [] }));
    new ResizeObserver(() => {
        for (const { area, coords } of areas) {
            area.coords = coords.map((place) => Math.round((Number(place) * image.clientWidth) / width)).join();
        }
    }).observe(image);
}
