import { completeAddress } from './commands';

describe('Addresses of links', () => {
    it.each([
        ['school.example/a b', 'https://school.example/a b'],
        ['school.example:8080/login', 'https://school.example:8080/login'],
        ['video.example/@anna', 'https://video.example/@anna'],
        ['anna@school.example', 'mailto:anna@school.example'],
        ['tel:112', 'tel:112'],
        ['http://school.example:80', 'http://school.example:80'],
    ])('may be written as %s', (typed, address) => {
        expect(completeAddress(typed)).toBe(address);
    });
});
