import { getPictureSize } from '@singletons/picture-size';

let lastMap = 0;

/**
 * Keeps the areas of image maps where their pictures show what they lead to: authors measure them on the picture as large as they see it.
 * Each picture gets a map of its own, since other texts of the page may have one of the same name.
 */
export function fitImageMaps(content: HTMLElement): void {
    for (const image of content.querySelectorAll<HTMLImageElement>('img[usemap]')) {
        const name = CSS.escape(image.useMap.replace(/^#/, ''));
        const map = content.querySelector(`map[name="${name}"]`)?.cloneNode(true) as HTMLMapElement | undefined;
        if (map) {
            map.name = `core-map-${++lastMap}`;
            image.useMap = `#${map.name}`;
            image.after(map);
            image.addEventListener('load', () => void followWidth(image, map), { once: true });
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
