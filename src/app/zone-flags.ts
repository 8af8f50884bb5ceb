// Runs before the zone is there. It would wrap each `on...` property of each kind of element, which takes a slow phone longer than all
// the rest of it. The app listens in other ways; for scripts of sites `followEventProperties` does it.
Object.assign(globalThis, { __Zone_disable_on_property: true });

export {};
