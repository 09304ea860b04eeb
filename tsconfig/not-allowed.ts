/** Where imports end up that a package may not make: nothing is exported here, so they fail to compile. */
export {}
