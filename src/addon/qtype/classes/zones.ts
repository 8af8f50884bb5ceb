import type { AddonQtypeZone } from './drag-layouts';

type Point = [x: number, y: number];

export interface AddonQtypeOutline {
    /** As a drawing of the size of the picture has it. */
    path: string;
    /** Where its name belongs. */
    center: Point;
}

const NUMBER = String.raw`\d+(?:\.\d+)?`;
const POINT = `${NUMBER},${NUMBER}`;
const FORMATS: Record<string, RegExp> = {
    circle: new RegExp(`^${POINT};${NUMBER}$`),
    rectangle: new RegExp(`^${POINT};${POINT}$`),
    polygon: new RegExp(`^${POINT}(?:;${POINT}){2,}$`),
};

/** Reads a part of a picture. Gives nothing for one that has no such shape. */
export function readZone({ shape, coords }: AddonQtypeZone): AddonQtypeOutline | undefined {
    if (!FORMATS[shape]?.test(coords)) {
        return undefined;
    }
    const points = coords.split(';').map((point) => point.split(',').map(Number) as Point);
    const [[x, y], [width, height]] = points;
    switch (shape) {
        case 'circle':
            return {
                path: `M${x - width} ${y}a${width} ${width} 0 1 0 ${2 * width} 0a${width} ${width} 0 1 0 ${-2 * width} 0z`,
                center: [x, y],
            };
        case 'rectangle':
            return { path: `M${x} ${y}h${width}v${height}h${-width}z`, center: [x + width / 2, y + height / 2] };
        default:
            return { path: `M${points.map((point) => point.join(' ')).join('L')}z`, center: meanOf(points) };
    }
}

function meanOf(points: Point[]): Point {
    const sum = (axis: 0 | 1) => points.reduce((total, point) => total + point[axis], 0);

    return [sum(0) / points.length, sum(1) / points.length];
}
