// The near end of the line of `line.ts`, in a network of its own. Lays the line to another one, for the browser. Both go with this process.
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:net';

const servers = { address: '10.1.0.1', device: '02:00:00:00:00:01' };
const phone = { address: '10.1.0.2', device: '02:00:00:00:00:02' };
/** What is sent there arrives nowhere, and nobody is told. */
const NO_DEVICE = '02:00:00:00:00:00';

// It says when it is there, and goes when nobody can write to it any more.
const holder = spawn('unshare', ['--net', 'sh', '-c', 'echo; exec cat'], { stdio: ['pipe', 'pipe', 'inherit'] });
await once(holder.stdout, 'data');
const network = `/proc/${holder.pid}/ns/net`;

function run(command: string): void {
    const [name, ...words] = command.split(' ');
    const { status, stderr } = spawnSync(name, words, { encoding: 'utf8' });
    if (status !== 0) {
        throw new Error(`${command}: ${stderr}`);
    }
}

/** Leads the packets of both ends to the other one, or astray. */
function lead(isLost: boolean): void {
    const to = ({ address, device }: typeof phone): string => `${address} lladdr ${isLost ? NO_DEVICE : device} nud permanent`;
    run(`ip neighbour replace ${to(phone)} dev servers`);
    run(`nsenter --net=${network} ip neighbour replace ${to(servers)} dev phone`);
}

run(`ip link add servers address ${servers.device} type veth peer name phone address ${phone.device} netns ${holder.pid}`);
run(`ip address add ${servers.address}/24 dev servers`);
run('ip link set servers up');
run(`nsenter --net=${network} ip address add ${phone.address}/24 dev phone`);
run(`nsenter --net=${network} ip link set phone up`);
lead(false);

process.on('disconnect', () => process.exit());
process.on('message', (order: 'lose' | 'deliver' | number) => {
    if (typeof order === 'number') {
        // From then on it is the other process that listens here.
        const server = createServer();
        server.listen(order, servers.address, () => process.send!('done', server, {}, () => server.close()));
    } else {
        lead(order === 'lose');
        process.send!('done');
    }
});
process.send!({ network, servers: servers.address });
