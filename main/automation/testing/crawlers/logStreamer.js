/** Keeps what the program told it, in place of sending it to the central server. */
const streamer = {
  apiUrl: null,
  branchId: null,
  flushed: 0,
  setApiUrl: (url) => (streamer.apiUrl = url),
  setBranchId: (id) => (streamer.branchId = id),
  flush: async () => void streamer.flushed++,
}

exports.getStreamer = () => streamer
