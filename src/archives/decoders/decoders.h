// The decoders. Each reads the input and writes into the sink; `size` is what the entry announces. None
// trusts a byte, and none checks a CRC.
#pragma once

#include "archives/decoders/input.h"

namespace archives {

// Ends with the last block; the input then stands at the byte behind it. Our own, as it is twice as fast as
// zlib's, which knows no Deflate64; libdeflate takes only whole buffers.
Result Inflate(Input& input, Sink& sink, bool deflate64 = false);

// ZIP's methods 1, 2 to 5, and 6.
Result Unshrink(Input& input, Sink& sink, std::int64_t size);
Result Unreduce(Input& input, Sink& sink, std::int64_t size, int factor);
Result Explode(Input& input, Sink& sink, std::int64_t size, bool bigWindow, bool literalTree);

// Blocks with static codes: ARJ's methods 1 to 3, and "-lh4-" and "-lh5-".
enum class LzhKind { Arj, Lha };
Result DecodeStaticLzh(Input& input, Sink& sink, std::int64_t size, LzhKind kind);
Result DecodeArjFastest(Input& input, Sink& sink, std::int64_t size);
Result DecodeLh1(Input& input, Sink& sink, std::int64_t size);
Result DecodeLz5(Input& input, Sink& sink, std::int64_t size);

}  // namespace archives
