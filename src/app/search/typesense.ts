// Import this file dynamically instead of the package itself, of which the build would leave nothing.
export { SearchClient } from 'typesense';
