/*
 * Builds SVG attachments from strings. `drawing` wraps inner markup in the svg element, and the
 * covers, plots, signs and postcards all end in it. The single pictures are made once, when the
 * module loads, so the constants they use must stand above them; covers, plots and postcards are
 * wrapped on each call. In all of them later shapes paint over earlier ones, so the order within a
 * string matters.
 */
import type { Attachment } from './build.ts';

/** Pictures drawn by code, so that the school needs no files. */

export const drawing = (name: string, width: number, height: number, inner: string): Attachment => ({
    name,
    mimetype: 'image/svg+xml',
    content: Buffer.from(
        `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${width}" height="${height}" ` +
            `font-family="system-ui,sans-serif">${inner}</svg>`,
    ),
});

/**
 * Draws a filled band of water whose upper edge swings around `y`. A quadratic curve reaches only
 * half the height of its control point, so a height of 26 gives crests 13 above the line.
 */
const wave = (y: number, height: number, length: number, colour: string): string => {
    let path = `M-${length} ${y}`;
    // One step is one full wave: `q` draws the crest and `t` mirrors its control point for the
    // trough. It starts one length left of the picture and runs past 800, so no end shows. With
    // length 260 six steps lead from -260 to 1300.
    for (let x = -length; x < 800 + length; x += length) {
        path += ` q${length / 4} -${height} ${length / 2} 0 t${length / 2} 0`;
    }

    // Goes down to the lower edge at 400 and back to the starting x, so that the area below the
    // wave is filled.
    return `<path d="${path} V400 H-${length}Z" fill="${colour}"/>`;
};

/**
 * Inner markup for a ground of 800 by 400, the size that `cover` passes on. The shore's waves go
 * from far to near, each covering the lower part of the one before. The books differ in height but
 * stand on the shelf at 330, since what is added to the top is taken from the height: the second
 * has top 167 and height 163.
 */
const covers = {
    shore:
        '<rect width="800" height="400" fill="#f7d9a8"/><circle cx="610" cy="118" r="58" fill="#f28f5b"/>' +
        wave(205, 26, 260, '#6fb3b8') +
        wave(258, 22, 200, '#2f8f9d') +
        wave(312, 20, 240, '#17607a') +
        '<path d="M150 190l34-58 34 58z" fill="#fff"/><path d="M120 196h130l-22 26h-84z" fill="#7a3b2e"/>',
    curve:
        '<rect width="800" height="400" fill="#eef0f8"/>' +
        Array.from({ length: 17 }, (_, i) => `<path d="M${i * 50} 0V400M0 ${i * 50}H800" stroke="#d5d9ea"/>`).join('') +
        '<path d="M0 250H800M250 0V400" stroke="#38406b" stroke-width="4"/>' +
        '<path d="M60 20Q250 560 440 20" fill="none" stroke="#d1495b" stroke-width="9"/>' +
        '<path d="M100 360L780 60" fill="none" stroke="#3f7cac" stroke-width="9"/>',
    compass:
        '<rect width="800" height="400" fill="#20334f"/><circle cx="400" cy="200" r="160" fill="#f3e9d2"/>' +
        '<circle cx="400" cy="200" r="132" fill="none" stroke="#20334f" stroke-width="3" stroke-dasharray="2 12"/>' +
        '<path d="M400 62l34 138h-68z" fill="#c8443a"/><path d="M400 338l34-138h-68z" fill="#20334f"/>' +
        '<path d="M262 200l138-22v44zM538 200l-138-22v44z" fill="#8fa1b8"/><circle cx="400" cy="200" r="12" fill="#f3e9d2"/>',
    laboratory:
        '<rect width="800" height="400" fill="#e3f1ea"/><path d="M350 60h100v20l-14 10v96l112 150q14 34-28 34H280q-42 0-28-34l112-150V90l-14-10z" ' +
        'fill="#fff" stroke="#2d6a4f" stroke-width="8"/><path d="M316 270h168l48 68q8 18-16 18H284q-24 0-16-18z" fill="#74c69d"/>' +
        '<circle cx="380" cy="306" r="12" fill="#fff"/><circle cx="428" cy="326" r="8" fill="#fff"/><circle cx="408" cy="232" r="9" fill="#74c69d"/>',
    camera:
        '<rect width="800" height="400" fill="#fbe3d6"/><rect x="220" y="110" width="360" height="220" rx="28" fill="#3a3042"/>' +
        '<path d="M330 112l22-40h96l22 40z" fill="#3a3042"/><circle cx="400" cy="222" r="84" fill="#f6f1ea"/>' +
        '<circle cx="400" cy="222" r="60" fill="#5b8e7d"/><circle cx="376" cy="200" r="16" fill="#fff" opacity=".7"/><circle cx="540" cy="146" r="12" fill="#f4a259"/>',
    words:
        '<rect width="800" height="400" fill="#fff3cd"/><path d="M120 90h300q24 0 24 24v104q0 24-24 24H230l-54 50v-50h-56q-24 0-24-24V114q0-24 24-24z" fill="#c8443a"/>' +
        '<path d="M400 170h280q24 0 24 24v96q0 24-24 24h-50v46l-50-46H400q-24 0-24-24v-96q0-24 24-24z" fill="#2b2d42"/>' +
        '<text x="270" y="184" fill="#fff" font-size="52" font-weight="700" text-anchor="middle">Moin!</text>' +
        '<text x="540" y="260" fill="#fff" font-size="46" font-weight="700" text-anchor="middle">Hello!</text>',
    kitchen:
        '<rect width="800" height="400" fill="#e8f0d8"/><path d="M210 180h380v110q0 60-60 60H270q-60 0-60-60z" fill="#bc4b32"/>' +
        '<rect x="190" y="162" width="420" height="26" rx="13" fill="#7d2e1f"/><path d="M150 210h60v26h-60zM590 210h60v26h-60z" fill="#7d2e1f"/>' +
        '<path d="M320 140q-24-30 0-60t0-50M400 140q-24-30 0-60t0-50M480 140q-24-30 0-60t0-50" fill="none" stroke="#8da46b" stroke-width="12" stroke-linecap="round"/>',
    books:
        '<rect width="800" height="400" fill="#dfe7fd"/><rect x="90" y="330" width="620" height="16" fill="#5a4a42"/>' +
        ['#d1495b', '#edae49', '#00798c', '#30638e', '#8d6a9f', '#66a182']
            .map(
                (colour, i) =>
                    `<rect x="${170 + i * 78}" y="${130 + ((i * 37) % 70)}" width="62" height="${200 - ((i * 37) % 70)}" rx="6" fill="${colour}"/>`,
            )
            .join(''),
    staff:
        '<rect width="800" height="400" fill="#e9e4f0"/><rect x="160" y="70" width="480" height="250" rx="14" fill="#35524a"/>' +
        '<path d="M210 140h240M210 190h320M210 240h180" stroke="#fff" stroke-width="10" stroke-linecap="round" opacity=".8"/><rect x="140" y="320" width="520" height="16" rx="8" fill="#a98467"/>',
} as const;

/**
 * Taken from the keys, so a new cover needs only an entry above, and a misspelt kind fails the
 * type check.
 */
export type Cover = keyof typeof covers;

export const cover = (kind: Cover): Attachment => drawing(`${kind}.svg`, 800, 400, covers[kind]);

/** The curves of functions on squared paper, from -5 to 5. */
export function plot(name: string, curves: { of: (x: number) => number; label: string; colour: string }[]): Attachment {
    const size = 480;
    // Turns a value into a pixel, with zero in the middle. The width holds 11 units of about 43.6
    // pixels, so -5.5 falls on 0 and 5.5 on 480, half a square beyond the last grid lines.
    const at = (value: number) => size / 2 + value * (size / 11);
    // One path per step draws both the upright and the level line, for the values -5 to 5.
    const paper = Array.from({ length: 11 }, (_, i) => {
        const place = at(i - 5);

        return `<path d="M${place} 0V${size}M0 ${place}H${size}" stroke="#dde"/>`;
    });
    const lines = curves.map(({ of, label, colour }, index) => {
        // Samples from -5.5 to 5.5 in tenths, counting in whole numbers so that no rounding error
        // adds up. The function's value is negated because y grows downwards in SVG: for x squared
        // at 2 the point is 327.3 65.5.
        const points = Array.from({ length: 111 }, (_, i) => (i - 55) / 10)
            .map((x) => [at(x), at(-of(x))])
            .filter(([, y]) => y > -size && y < 2 * size)
            .map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`);

        // Points further than one picture height outside are gone by now, as are those that are
        // not a number, since both comparisons fail for them. The rest form a single path, so a
        // straight line bridges any gap. Labels stand 26 pixels apart from the top, in the order
        // of the curves.
        return (
            `<path d="M${points.join('L')}" fill="none" stroke="${colour}" stroke-width="4"/>` +
            `<text x="14" y="${30 + index * 26}" fill="${colour}" font-size="20" font-weight="600">${label}</text>`
        );
    });

    // Paper first, then the axes, then the curves, so that the grid never crosses a curve.
    return drawing(
        name,
        size,
        size,
        `<rect width="${size}" height="${size}" fill="#fff"/>${paper.join('')}` +
            `<path d="M${at(0)} 0V${size}M0 ${at(0)}H${size}" stroke="#334" stroke-width="2"/>${lines.join('')}`,
    );
}

/**
 * The water is an ellipse of 150 by 98 behind an Earth of radius 92 with the same centre, so it
 * shows 58 wide at the sides but only 6 above and below. Moving the Earth means moving both.
 */
export const moonAndTides = drawing(
    'moon-and-tides.svg',
    720,
    320,
    '<rect width="720" height="320" fill="#14213d"/>' +
        '<ellipse cx="230" cy="160" rx="150" ry="98" fill="#3a86c8"/><circle cx="230" cy="160" r="92" fill="#4f9d69"/>' +
        '<path d="M190 110q40-20 60 14t-10 44-60 6 10-64zM262 190q26-8 34 10t-26 30-8-40z" fill="#c9a66b"/>' +
        '<circle cx="600" cy="160" r="36" fill="#e5e5e5"/><circle cx="590" cy="150" r="7" fill="#bbb"/><circle cx="612" cy="172" r="5" fill="#bbb"/>' +
        '<path d="M400 160h140" stroke="#fca311" stroke-width="4" stroke-dasharray="10 8"/>' +
        '<g fill="#fff" font-size="18" text-anchor="middle"><text x="230" y="290">Earth, with a bulge of water on both sides</text>' +
        '<text x="600" y="225">Moon</text><text x="470" y="145">pull</text></g>',
);

/**
 * The water's lower edge runs through the same points as the ground, from 360 190 by 540 260 to
 * 720 330. A change to the slope has to be made in both paths.
 */
export const zonesOfTheShore = drawing(
    'zones-of-the-shore.svg',
    720,
    360,
    '<rect width="720" height="360" fill="#dff1f5"/><path d="M0 70 L180 110 L360 190 L540 260 L720 330 V360 H0Z" fill="#b59f84"/>' +
        '<path d="M330 178 H720 V330 L540 260 L360 190Z" fill="#2f8f9d" opacity=".55"/>' +
        [
            ['Splash zone: lichens', 90, 50],
            ['Upper shore: winkles', 270, 110],
            ['Middle shore: mussels, barnacles', 450, 150],
            ['Lower shore: kelp', 620, 230],
        ]
            .map(([label, x, y]) => `<text x="${x}" y="${y}" font-size="16" text-anchor="middle" fill="#12333b">${label}</text>`)
            .join(''),
);

/** An eye-opener for a lens: the smaller the hole, the sharper the far and the near. */
export const aperture = drawing(
    'aperture.svg',
    720,
    220,
    '<rect width="720" height="220" fill="#fff"/>' +
        [
            ['f/2', 62],
            ['f/4', 44],
            ['f/8', 26],
            ['f/16', 12],
        ]
            .map(
                ([label, radius], i) =>
                    `<circle cx="${100 + i * 174}" cy="96" r="74" fill="#3a3042"/><circle cx="${100 + i * 174}" cy="96" r="${radius}" fill="#fbe3d6"/>` +
                    `<text x="${100 + i * 174}" y="204" font-size="20" text-anchor="middle" fill="#3a3042">${label}</text>`,
            )
            .join(''),
);

/**
 * Label, colour and symbol. The symbol is drawn around the point 0 0, since it is moved into its
 * frame later; the colour also decides the shape of the frame.
 */
const signs = [
    ['Flammable', '#d62828', 'M0 34q-30-20-10-48 4 14 10 12 2-22 14-34 0 22 12 34 12 22-8 36z'],
    ['Corrosive', '#d62828', 'M-30 30h60M-22-26l20 10M22-26l-20 10M-6-8v20M8-8v26'],
    ['Wear goggles', '#1d4e89', 'M-34-6h68v18h-26l-8-8-8 8h-26z'],
    ['Wash your hands', '#1d4e89', 'M-24 10q24 24 48 0l-6-24h-36zM-10-30v12M10-30v12'],
];

export const safetySigns = drawing(
    'safety-signs.svg',
    720,
    220,
    '<rect width="720" height="220" fill="#fff"/>' +
        signs
            .map(([label, colour, path], i) => {
                // Centres lie at 100, 274, 448 and 622. A frame reaches 78 to each side, so the
                // fourth ends at 700 of 720, and a fifth sign would need a wider picture.
                const x = 100 + i * 174;
                // Red gives a white diamond with a red edge, any other colour a filled disc. The
                // diamond goes from 12 down to 168, so its middle is at 90, like the disc's and
                // the symbol's.
                const frame =
                    colour === '#d62828'
                        ? `<path d="M${x} 12l78 78-78 78-78-78z" fill="#fff" stroke="${colour}" stroke-width="8"/>`
                        : `<circle cx="${x}" cy="90" r="74" fill="${colour}"/>`;
                // The symbol must stand out from its ground: dark on the white diamond, white on
                // the disc.
                const ink = colour === '#d62828' ? '#111' : '#fff';

                return (
                    `${frame}<path d="${path}" transform="translate(${x} 90)" fill="none" stroke="${ink}" stroke-width="6"/>` +
                    `<text x="${x}" y="206" font-size="18" text-anchor="middle" fill="#222">${label}</text>`
                );
            })
            .join(''),
);

/** A small scene of its own for each number, for texts with many pictures. */
export function postcard(number: number): Attachment {
    // 47 shares no factor with 360, so the hue repeats only after 360 numbers, and neighbours
    // differ clearly: 1 gives 47, 2 gives 94, 8 gives 16.
    const hue = (number * 47) % 360;

    // Texts refer to the picture by this file name, so it must keep the form picture-N.svg. The
    // sun's centre stays between 80 and 519, which with its radius of 38 keeps it inside the 600.
    // Picture 1 has its sun at 171, and its hill starts at 182 and bends towards 120.
    return drawing(
        `picture-${number}.svg`,
        600,
        280,
        `<rect width="600" height="280" fill="hsl(${hue} 60% 88%)"/><circle cx="${80 + ((number * 91) % 440)}" cy="80" r="38" fill="hsl(${(hue + 40) % 360} 80% 65%)"/>` +
            `<path d="M0 ${190 - (number % 5) * 8} Q150 ${110 + (number % 7) * 10} 300 190 T600 180 V280 H0Z" fill="hsl(${hue} 35% 45%)"/>` +
            `<text x="300" y="250" text-anchor="middle" font-size="26" fill="#fff">Picture ${number}</text>`,
    );
}
