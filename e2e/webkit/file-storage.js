// Debian's WebKit offers `createSyncAccessHandle` and then refuses it. This stands in for it, so that the rest can be tried:
// the file is held in memory and written back shortly after each change. Like the real ones, all are closed when the engine's process
// for storage ends.
{
    const prototype = globalThis.FileSystemFileHandle?.prototype;
    // Only an engine that names itself neither Firefox nor Chrome is changed. The others keep
    // their own handles.
    if (prototype && !/Firefox|Chrome/.test(navigator.userAgent)) {
        let open = new Map();
        /** What the process that ended had taken, but was not written yet. */
        let taken = new Map();
        setInterval(() => {
            const [last] = open.keys();
            last?.getFile().catch(({ message }) => {
                // The answer comes later, so `open` is asked again: a second look that fails after
                // the first has emptied it would otherwise replace `taken` with nothing.
                if (message === 'Connection is lost' && open.has(last)) {
                    taken = new Map([...open].map(([{ name }, end]) => [name, end()]));
                    open = new Map();
                }
            });
        }, 200);

        prototype.createSyncAccessHandle = async function () {
            // Bytes saved from a lost process are newer than the file on disk, so they go first.
            let bytes = taken.get(this.name) ?? new Uint8Array(await (await this.getFile()).arrayBuffer());
            let size = bytes.length;
            let isLost = false;
            let timer;
            let written = Promise.resolve();
            const view = (data) =>
                data instanceof ArrayBuffer
                    ? new Uint8Array(data)
                    : new Uint8Array(data.buffer, data.byteOffset, data.byteLength);
            const write = () => {
                timer = undefined;
                // The copy fixes the content at this moment, and the chain through `written` keeps
                // an older copy from landing after a newer one.
                const copy = bytes.slice(0, size);
                written = written.then(async () => {
                    // Now and then the engine refuses for no reason.
                    for (let tries = 0; tries < 10 && !isLost; tries++) {
                        try {
                            const stream = await this.createWritable();
                            await stream.write(copy);

                            return await stream.close();
                        } catch (error) {
                            console.warn(`${this.name} is written again: ${error}`);
                        }
                    }
                });
            };
            const resize = (wanted) => {
                // Room at least doubles: with 100 bytes, a wish for 101 makes room for 200.
                // `size`, not the length of `bytes`, tells where the file ends.
                if (wanted > bytes.length) {
                    const larger = new Uint8Array(Math.max(wanted, bytes.length * 2));
                    larger.set(bytes.subarray(0, size));
                    bytes = larger;
                }
                // Shrinking leaves old bytes in place. Cut from 10 to 4 and grown to 8, bytes 4 to
                // 7 have to read as zeros.
                if (wanted > size) bytes.fill(0, size, wanted);
                size = wanted;
                // Changes within 60 ms of the first share one write. `write` below calls this even
                // when the size stays, because it starts the timer.
                timer ??= setTimeout(write, 60);
            };

            const file = {
                getSize: () => size,
                truncate: resize,
                flush() {},
                close: () => {
                    open.delete(this);
                    if (timer) {
                        clearTimeout(timer);
                        write();
                    }
                    return written;
                },
                read(data, { at = 0 } = {}) {
                    // Both ends stay within the file: 10 bytes asked for at 8 of 12 give 4, and
                    // past the end 0.
                    const part = bytes.subarray(Math.min(at, size), Math.min(at + data.byteLength, size));
                    view(data).set(part);
                    return part.length;
                },
                write(data, { at = 0 } = {}) {
                    resize(Math.max(size, at + data.byteLength));
                    bytes.set(view(data), at);
                    return data.byteLength;
                },
            };
            for (const [name, method] of Object.entries(file)) {
                // After a loss each method throws, except `close`, which then does nothing.
                file[name] = (...values) => {
                    if (!isLost) return method(...values);
                    if (name !== 'close') throw new DOMException('AccessHandle is closed', 'InvalidStateError');
                };
            }
            open.set(this, () => {
                isLost = true;
                return bytes.slice(0, size);
            });
            // Rescued bytes are on no disk yet. Resizing to the same size changes nothing but
            // starts the timer that writes them.
            if (taken.delete(this.name)) resize(size);

            return file;
        };
    }
}
