// The Firestore client contains an engine for regular expressions, for a kind of query that this app doesn't use. This file
// replaces it.
export const RE2JS = {
  compile() {
    throw new Error('This app has no regular expressions in queries.');
  },
};
