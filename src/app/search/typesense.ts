// Import this file dynamically, not the package itself, which would be empty after the build.
export { SearchClient } from 'typesense';
