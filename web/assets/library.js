import { call } from "/assets/native.js";
import { keepReply, keptReply } from "/assets/replies.js";
import { api } from "/assets/service.js";

const path = "/documents/all/metadata";

/** The person's cases and documents: as the service lists them now, or as it last did when it can't be asked. */
export async function library() {
  try {
    const answer = await call("VelmorArtifacts", "prime", { path });
    keepReply(api + path, answer).catch(() => {}); // Without room for it the list is still good for now.
    return answer;
  } catch (failure) {
    const kept = await keptReply(api + path);
    if (!kept) throw failure;
    return kept;
  }
}
