import { readDragPicture, readDragText, readMarkers, reviveMarks } from './classes/drag-layouts';
import { AddonQtypePlacesBoard, AddonQtypePointsBoard } from './classes/board';
import { readZone } from './classes/zones';

const question = (html: string, others = {}) => ({ slot: 3, type: 'ddwtos', html, ...others });

const words = `<input type="hidden" name="q7:3_:sequencecheck" value="1"><input type="hidden" name="q7:3_:flagged" value="0">
    <div class="qtext">A <span class="place1 drop group1"></span>, <span class="place2 drop group1"></span> and
        <span class="place3 drop group2"></span></div>
    <div class="answercontainer"><div class="draggrouphomes1">
        <span class="draghome choice1 group1">H&lt;sub&gt;2&lt;/sub&gt;O</span><span class="draghome choice2 group1">x&lt;y</span></div>
        <div class="draggrouphomes2"><span class="draghome choice1 group2 infinite">any</span></div></div>
    <input type="hidden" name="q7:3_p1" value="2"><input type="hidden" name="q7:3_p2" value="2">
    <input type="hidden" name="q7:3_p3" value="0">`;

describe('Things that are put somewhere', () => {
    const makeBoard = () => {
        const { items, places } = readDragText(question(words));
        const board = new AddonQtypePlacesBoard(items, places);

        return { board, items, values: () => board.fields().map(({ value }) => value) };
    };

    it('stand where the site has them, each as often as there is enough of it', () => {
        const { board, items, values } = makeBoard();

        expect(items.map(({ label }) => label)).toEqual(['H<sub>2</sub>O', 'x&lt;y', 'any']);
        expect(board.fields().map(({ name }) => name)).toEqual(['q7:3_p1', 'q7:3_p2', 'q7:3_p3']);
        expect(values()).toEqual(['2', '0', '0']);
        expect(items.map((item) => board.isLeft(item))).toEqual([true, false, true]);
    });

    it('go to a place of their group at a tap, from where they are, and in place of what is there', () => {
        const { board, items, values } = makeBoard();
        board.tapPlace(0);
        board.tapPlace(1);
        expect(values()).toEqual(['0', '2', '0']);

        board.hold(items[0]);
        board.tapPlace(2);
        expect([board.isHeld(items[0]), board.refusals()]).toEqual([true, 1]);
        board.tapPlace(1);
        expect(board.refusals()).toBe(0);
        expect(values()).toEqual(['0', '1', '0']);
        expect(board.isLeft(items[1])).toBe(true);

        board.hold(items[2]);
        board.tapPlace(2);
        expect(values()).toEqual(['0', '1', '1']);
        expect(board.isLeft(items[2])).toBe(true);
        board.tapPlace(2);
        board.putBack();
        expect(values()).toEqual(['0', '1', '0']);
    });

    it('are markers too: those that nobody moves keep their places to the last digit', () => {
        const [moon, sun] = [
            { group: 1, choice: 1, label: 'Moon', count: 1 },
            { group: 1, choice: 2, label: 'Sun', count: Infinity },
        ];
        const fields = [
            { name: 'c1', value: '' },
            { name: 'c2', value: '10.5,10;20,20;x' },
        ];
        const board = new AddonQtypePointsBoard([moon, sun], fields);
        const values = () => board.fields().map(({ value }) => value);

        board.tapPoint(1, 1);
        board.hold(moon);
        board.tapPoint(99.6, 50.2);
        expect(values()).toEqual(['100,50', '10.5,10;20,20']);
        expect([board.isLeft(moon), board.isLeft(sun)]).toEqual([false, true]);

        // With the arrows: it stays within the picture, and in the hand.
        const picture = { width: 200, height: 100 };
        board.hold(moon, 0);
        board.moveHeld(-150, 5, picture);
        board.moveHeld(2, 0, picture);
        expect([values()[0], board.isHeld(moon, 0)]).toEqual(['2,55', true]);
        board.putBack();
        board.hold(moon);
        board.moveHeld(5, 0, picture);
        expect(values()[0]).toBe('100,50');
        board.hold(moon, 0);

        board.hold(sun, 1);
        board.tapPoint(30, 30);
        board.hold(sun);
        board.tapPoint(40, 40);
        board.hold(moon, 0);
        board.putBack();
        expect(values()).toEqual(['', '10.5,10;30,30;40,40']);
    });
});

describe('Pictures of questions', () => {
    const area = (
        homes: string,
    ) => `<div class="qtext">?</div><div class="ddarea"><img class="dropbackground" src="a.png">${homes}
        <input type="hidden" name="q7:3_p1" value="1"></div>`;
    const drop = { group: '1', text: 'Here', xy: '120,80', fieldname: 'q7:3_p1' };

    it('come in the forms of former years and of today', () => {
        const older = readDragPicture(
            question(area('<img class="draghome dragitemhomes0 choice1 group1" src="b.png">'), {
                initObjects: { drops: [drop] },
            }),
        );
        const newer = readDragPicture(
            question(area('<div class="draghome choice1 group1">B</div>'), {
                amdArgs: ['q3', true, { 1: { ...drop, xy: [120, '80'] } }],
            }),
        );

        expect(older).toMatchObject({ readOnly: false, picture: 'a.png', items: [{ label: '<img src="b.png">' }] });
        expect(newer).toMatchObject({ readOnly: true, items: [{ label: 'B' }] });
        expect(older.places).toEqual(newer.places);
        expect(older.places).toEqual([{ name: 'q7:3_p1', value: '1', group: 1, label: 'Here', x: 120, y: 80 }]);
        expect(readDragPicture(question(area(''))).places).toEqual([]);
    });

    it('tell how many markers there are, and may come from a script', () => {
        const html = `<div class="qtext"></div><div class="ddarea"><img class="dropbackground"><span class="marker choice1">Moon</span></div>
            <div class="ddform"><input type="hidden" class="choices choice1 noofdrags2" name="c1" value="1,1"></div>`;
        const zones = [{ markertext: '<a href="#">Moon</a>', shape: 'circle', coords: '5,5;2' }];

        expect(readMarkers(question(html, { amdArgs: ['q3', 'b.png', false, zones] }))).toMatchObject({
            picture: 'b.png',
            readOnly: false,
            items: [{ label: 'Moon', count: 2 }],
            zones: [{ label: 'Moon' }],
        });
        expect(readMarkers(question(html, { amdArgs: ['q3', true, zones] }))).toMatchObject({ picture: '', readOnly: true });
        expect(() => readMarkers(question('<div class="qtext"></div><div class="ddarea"></div>'))).toThrow('.ddform');
    });

    it.each([
        ['circle', '50,50;20', [50, 50]],
        ['rectangle', '10,20;100,50', [60, 45]],
        ['polygon', '10,10;110,10;110,110;10,110', [60, 60]],
        ['polygon', '10,10;110,10', undefined],
        ['circle', '10, 20;30', undefined],
        ['star', '1,1;1', undefined],
    ])('show a %s at %s', (shape, coords, center) => {
        expect(readZone({ label: '', shape, coords })?.center).toEqual(center);
    });

    it.each([
        ['a&lt;b', 'a&lt;b'],
        ['&lt;b&gt;', '&lt;b&gt;'],
        ['&lt;b&gt;x&lt;sup&gt;2&lt;/sup&gt;&lt;/b&gt;', '<b>x<sup>2</sup></b>'],
        ['&lt;script&gt;x&lt;/script&gt;', '&lt;script&gt;x&lt;/script&gt;'],
    ])('and texts: %s is shown as %s', (escaped, shown) => {
        expect(reviveMarks(escaped)).toBe(shown);
    });
});
