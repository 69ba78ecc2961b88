// Stands in for Node's "assert" in the UR library. The package of that name needs Node's `process`
module.exports = function assert(condition, message) {
  if (!condition) throw new Error(message)
}
