#!/bin/sh
# Starts a browser at the far end of the line of line.ts.
exec nsenter --net="$LINE_NETWORK" "$LINE_BROWSER" "$@"
