// By themselves, since the tables are described before the site's class is there.

export const CONFIG_TABLE = 'core_site_config';
export const WS_CACHE_TABLE = 'wscache_2';
