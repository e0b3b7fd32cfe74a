// A file of its own to be loaded late: of this package itself, the build would leave nothing to such an import.
export { SearchClient } from 'typesense';
