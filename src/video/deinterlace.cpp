// Whole frames of two fields.
#include <algorithm>

#include "frame/exports.h"
#include "frame/memory.h"
#include "frame/rows.h"
#include "vek/video.h"

namespace vek {

namespace {

// A row that takes the place of one of the second field, from that and the three on each side of it.
struct Deinterlaced {
  uint16_t threshold;

  VEK_INLINE auto operator()(const auto& above3, const auto& above2, const auto& above, const auto& here,
                             const auto& below, const auto& below2, const auto& below3) const {
    const auto kept = widenSigned(above) + widenSigned(below);
    const auto detail = ((widenSigned(here) << 1) - widenSigned(above2) - widenSigned(below2)) << 2;
    const auto filtered = (widenSigned(above3) + widenSigned(below3) + (kept << 3) - kept + detail + 8) >> 4;
    const auto limited = max(min(filtered, widenSigned(max(above, below))), widenSigned(min(above, below)));
    const auto size = bitsAs<uint16_t>(max(detail, broadcast<16>(int16_t(0)) - detail));
    const auto isWeak = max(size, threshold) != size;
    return saturateTo<uint8_t>(select(bitsAs<int16_t>(isWeak), limited, filtered));
  }
};

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiDeinterlaceFilterCAVT_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
                                            uint16_t threshold, VekImageSize roi) {
  if (Check check = Check().pointers(src, dst).require(roi.width >= 1 && roi.height >= 8 && roi.height % 2 == 0,
                                                       vekStatusInvalidSize)) return check;
  const Image<const uint8_t> from = {src, srcStride};
  const Image<uint8_t> to = {dst, dstStride};
  for (int32_t y = 0; y < roi.height; y += 2) {
    copyBytes(from.row(y), to.row(y), roi.width);
    // Beyond the edge, the nearest row of the same field.
    const auto row = [&](int32_t i) {
      const int32_t field = (i + 4) % 2;
      return RowSource<uint8_t>{from.row(std::clamp(i, field, roi.height - 2 + field))};
    };
    mapRow<C1, 16>(Deinterlaced{threshold}, to.row(y + 1), roi.width, row(y - 2), row(y - 1), row(y), row(y + 1),
                   row(y + 2), row(y + 3), row(y + 4));
  }
  return vekStatusOk;
}
