import { createHmac, randomBytes } from 'node:crypto';

import { now } from './state.ts';

/** What the school and the makers of its tool agreed upon. */
const consumer = { key: 'tidewater-school', secret: 'high water at nine' };

export type LaunchFields = Record<string, string>;

const encode = (text: string): string =>
    encodeURIComponent(text).replace(/[!'()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`);

/** The signature that goes with a form, as OAuth 1.0 has it. */
function getSignature(url: string, fields: LaunchFields): string {
    const pairs = Object.entries(fields)
        .filter(([name]) => name !== 'oauth_signature')
        .map(([name, value]) => `${encode(name)}=${encode(value)}`)
        .sort();
    const text = ['POST', encode(url), encode(pairs.join('&'))].join('&');

    return createHmac('sha1', `${encode(consumer.secret)}&`)
        .update(text)
        .digest('base64');
}

/** Completes what a tool is told with what proves that the school sent it, this once. */
export function sign(url: string, fields: LaunchFields): LaunchFields {
    const signed = {
        ...fields,
        oauth_consumer_key: consumer.key,
        oauth_signature_method: 'HMAC-SHA1',
        oauth_version: '1.0',
        oauth_timestamp: String(now()),
        oauth_nonce: randomBytes(16).toString('hex'),
        oauth_callback: 'about:blank',
    };

    return { ...signed, oauth_signature: getSignature(url, signed) };
}

/** Why a tool refuses a launch, if it does. */
export function findFault(url: string, fields: LaunchFields, usedNonces: Set<string>): string | undefined {
    const { oauth_nonce: nonce = '', oauth_signature: signature, oauth_timestamp: time } = fields;
    if (fields['lti_message_type'] !== 'basic-lti-launch-request' || !fields['resource_link_id']) {
        return 'This is no launch of a tool.';
    }
    if (signature !== getSignature(url, fields)) {
        return 'The signature is wrong.';
    }
    if (usedNonces.has(nonce) || Number(time) < now() - 300) {
        return 'This launch was used before.';
    }
    usedNonces.add(nonce);

    return undefined;
}
