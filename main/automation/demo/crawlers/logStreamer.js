/** Stores its settings for tests, and sends no log. */
const streamer = {
  apiUrl: null,
  branchId: null,
  flushed: 0,
  setApiUrl: (url) => (streamer.apiUrl = url),
  setBranchId: (id) => (streamer.branchId = id),
  flush: async () => void streamer.flushed++,
}

exports.getStreamer = () => streamer
