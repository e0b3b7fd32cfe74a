// The database's client has a whole engine for regular expressions, for a kind of query that this app never makes.
export const RE2JS = {
  compile() {
    throw new Error('This app has no regular expressions in queries.');
  },
};
