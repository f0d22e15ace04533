// Histograms of oriented gradients. Every pixel votes for two bins once; the blocks of all windows add up these votes.
// Windows that overlap share blocks: each of these is made once, and copied from then on.
// A window is here, as in the public header, what one descriptor describes.
//
// Fixed for callers: the sizes they are told, what lies where in a spec, the approximate direction of a gradient
// (Voter::direction), and the order in which a block's squares are added (Block::squares).
#include <algorithm>
#include <cmath>
#include <numbers>

#include "features/channels.h"
#include "features/magnitude.h"
#include "filter/separable.h"
#include "frame/border.h"
#include "frame/c_math.h"
#include "frame/exports.h"
#include "frame/spec.h"
#include "vek/hog.h"

namespace vek {

namespace {

constexpr int32_t maxBins = 16;  // as many as four bits tell apart

// --- The spec -----------------------------------------------------------------------------------------------------

// Programs keep specs, also from one version to the next, so each word has its place: even the numbers of cells, which
// nobody reads here.
struct HogHeader {
  uint32_t tag;
  VekHogConfig config;
  int32_t cellsAcross, cellsDown;         // in a block
  int32_t blockLength, descriptorLength;  // in floats
};

// The size that callers are told.
int32_t sizeOfSpec(const VekHogConfig& config) { return 16 * config.blockSide * config.blockSide + 72; }

// As it was read, for it may lie at any address.
struct HogSpec : HogHeader {
  // How much each pixel of a block counts in its cells: top left, bottom left, top right, bottom right.
  const float* cellWeights;

  explicit HogSpec(const VekHogSpec* block)
      : HogHeader(readSpec<HogHeader>(block)),
        cellWeights(reinterpret_cast<const float*>(reinterpret_cast<const HogHeader*>(block) + 1)) {}
};

// --- Configuration ------------------------------------------------------------------------------------------------

int32_t blocksAlong(int32_t window, const VekHogConfig& config) {
  return (window - config.blockSide) / config.blockStep + 1;
}

VekStatus checkConfig(const VekHogConfig* config) {
  if (config == nullptr) return vekStatusNullPointer;
  const VekHogConfig& c = *config;
  const bool isImplemented = c.cellSide >= 2 && c.cellSide <= 16 && c.blockSide == 2 * c.cellSide && c.blockStep >= 1 &&
                             c.blockStep % c.cellSide == 0 && c.binCount >= 2 && c.binCount <= maxBins &&
                             !(c.gaussSigma <= 0) && !(c.clipLimit <= 0);
  if (!isImplemented) return vekStatusCombinationNotImplemented;
  const auto fits = [&](int32_t window) {
    return window >= c.blockSide && (window - c.blockSide) % c.blockStep == 0;
  };
  return fits(c.windowWidth) && fits(c.windowHeight) ? vekStatusOk : vekStatusInvalidSize;
}

void findCellWeights(const VekHogConfig& config, float* weights) {
  const int32_t side = config.blockSide, end = side - config.cellSide / 2;
  // A pixel's share in the first cell falls from its centre to that of the second one.
  const auto share = [&](int32_t i) { return 1 - std::abs(((float)i + 0.5f) / (float)config.cellSide - 0.5f); };
  const float scale = 1 / (2 * config.gaussSigma * config.gaussSigma), half = (float)side / 2;
  const auto put = [=](int32_t y, int32_t x, int cell, float weight) {
    storeOne(weights + 4 * (y * side + x) + cell, weight);
  };
  for (int32_t y = 0; y < side; ++y)
    for (int32_t x = 0; x < side; ++x) {
      const float dx = (float)x - half + 0.5f, dy = (float)y - half + 0.5f;
      const float gauss = (float)c_math::exp((double)(-(dx * dx + dy * dy) * scale));
      const float weight = y < end && x < end ? share(y) * share(x) * gauss : 0;
      put(y, x, 0, weight);
      put(side - 1 - y, x, 1, weight);
      put(y, side - 1 - x, 2, weight);
      put(side - 1 - y, side - 1 - x, 3, weight);
    }
}

// --- Votes --------------------------------------------------------------------------------------------------------

// What is known of a pixel: the two bins between whose centres its gradient's direction lies, and where the block that
// begins there was last written. All blocks of the caller's descriptors are numbered from 1 on for this; 0 is none. Of
// more blocks than have numbers, which take 512 MB at least, some may be made again.
struct PixelNote {
  uint32_t lower : 4, upper : 4, block : 24;
  static constexpr size_t mostBlocks = (1 << 24) - 1;
};

// Directions are the same with the opposite one; bin i is centred at (i + 0.5) * pi / binCount.
class Voter {
 public:
  explicit Voter(int32_t binCount) : binCount_(binCount), binsPerRadian_((float)(binCount / std::numbers::pi)) {}

  // In whole registers of gradients.
  [[gnu::flatten]] void vote(const float* gx, const float* gy, size_t n, PixelNote* notes, float* lower,
                             float* upper) const {
    for (size_t i = 0; i < n; i += 4) {
      const auto x = load<4>(gx + i), y = load<4>(gy + i);
      const auto position = direction(x, y) * binsPerRadian_ - 0.5f;
      const auto below = toWhole<_MM_FROUND_TO_NEG_INF>(position);
      const auto fraction = position - below, length = MagnitudeL2()(x, y);
      store(lower + i, (broadcast<4>(1.0f) - fraction) * length);
      store(upper + i, fraction * length);

      auto bin = truncateToInt(below);
      bin += (bin < 0) & binCount_;
      bin = bin - ((bin >= binCount_) & binCount_);
      bin = min(max(bin, 0), binCount_ - 1);  // a direction that is not a number
      const auto next = (bin + 1) & (bin != binCount_ - 1);
      store((int32_t*)(notes + i), bin | next << 4);
    }
  }

 private:
  // From 0 to 2 pi, off by less than 0.005.
  VEK_INLINE static Lanes<float, 4> direction(const Lanes<float, 4>& x, const Lanes<float, 4>& y) {
    constexpr float pi = std::numbers::pi_v<float>, epsilon = 0x1p-52f;
    const auto x2 = x * x, y2 = y * y;
    const auto flat = x2 >= y2, left = x < 0, up = y < 0;
    const auto tangent = x * y / ((max(x2, y2) + min(x2, y2) * 0.28f) + epsilon);
    const auto flatStart = select(left, broadcast<4>(pi), where(up, 2 * pi));
    const auto steepStart = select(up, broadcast<4>(1.5f * pi), broadcast<4>(0.5f * pi));
    return select(flat, flatStart + tangent, steepStart - tangent);
  }

  int32_t binCount_;
  float binsPerRadian_;
};

// Each pixel's bins and how much it votes for them: three planes, at any address.
struct Votes {
  PixelNote* notes;
  float *lower, *upper;
  VekImageSize size;

  Votes(WorkBuffer memory, VekImageSize size) : size(size) {
    const size_t n = areaOf(size);
    notes = memory.take<PixelNote>(n, 1);
    lower = memory.take<float>(n, 1);
    upper = memory.take<float>(n, 1);
  }
};

// The size that callers are told.
int64_t workBufferSize(VekImageSize roi) { return std::min<int64_t>(areaOf(roi), INT32_MAX) * 12; }

struct Difference {
  VEK_INLINE auto operator()(const auto& before, const auto& after) const { return saturateTo<float>(after - before); }
};

// Of the pixels in these columns and rows. The votes take all of the work buffer, so the rows around each pixel come in
// pieces.
template <class Layout, class T>
void findVotes(Image<const T> src, const Border& border, int32_t binCount, const Votes& votes, Span columns,
               Span rows) {
  constexpr int channels = Layout::channels, piece = 256;
  const auto [width, height] = votes.size;
  const T* const value = border.pixel<T>();
  const Voter voter(binCount);
  T constants[piece * channels], centre[(piece + 2) * channels];
  for (int i = 0; i < piece * channels; ++i) constants[i] = value[i % channels];
  // Voting takes whole registers, so there is room for them.
  constexpr int room = piece + 4;
  float gx[room * channels] = {}, gy[room * channels] = {}, lower[room], upper[room];
  PixelNote notes[room];

  for (int32_t y = rows.first; y < rows.end; ++y) {
    const auto rowFrom = [&](int32_t row, int32_t first) -> const T* {
      const int32_t source = border.row(row, height);
      return source == noSource ? constants : src.row(source) + (ptrdiff_t)first * channels;
    };
    const auto copyPixel = [&](int32_t x, T* to) {
      const int32_t source = border.column(x, width);
      std::memcpy((void*)to, source == noSource ? (const void*)value : src.row(y) + (ptrdiff_t)source * channels,
                  channels * sizeof(T));
    };
    for (int32_t first = columns.first; first < columns.end; first += piece) {
      const int32_t count = std::min(piece, columns.end - first);
      const size_t n = (size_t)count * channels;
      copyPixel(first - 1, centre);
      std::memcpy((void*)(centre + channels), rowFrom(y, first), n * sizeof(T));
      copyPixel(first + count, centre + channels + n);
      mapRow<C1, lanesAsSums<T>>(OnSums<Difference>(), gx, n, RowSource<T>{centre},
                                 RowSource<T>{centre + 2 * channels});
      mapRow<C1, lanesAsSums<T>>(OnSums<Difference>(), gy, n, RowSource<T>{rowFrom(y - 1, first)},
                                 RowSource<T>{rowFrom(y + 1, first)});
      if constexpr (channels == 3) takeLongest(gx, gy, gx, gy, count);
      voter.vote(gx, gy, count, notes, lower, upper);
      const size_t at = (size_t)y * width + first;
      copyBytes(notes, votes.notes + at, count * sizeof(PixelNote));
      copyBytes(lower, votes.lower + at, count * sizeof(float));
      copyBytes(upper, votes.upper + at, count * sizeof(float));
    }
  }
}

// --- Blocks -------------------------------------------------------------------------------------------------------

// The histograms of a block's four cells, side by side for each bin.
class Block {
 public:
  // The block whose top left pixel has the index `first`.
  Block(const Votes& votes, size_t first, const HogSpec& spec) : binCount_(spec.config.binCount) {
    const int32_t side = spec.config.blockSide;
    const float* weights = spec.cellWeights;
    for (int32_t y = 0; y < side; ++y, first += votes.size.width)
      for (size_t i = first; i < first + side; ++i, weights += 4) {
        const auto weight = load<4>(weights);
        const PixelNote note = loadOne(votes.notes + i);
        cells_[note.lower] += weight * loadOne(votes.lower + i);
        cells_[note.upper] += weight * loadOne(votes.upper + i);
      }
  }

  // To length 1, then again with no component above the limit; cell after cell.
  void writeNormalised(float* to, float limit) {
    const float first = 1 / std::sqrt(squares(false));
    for (int b = 0; b < binCount_; ++b) cells_[b] = min(cells_[b] * first, limit);
    const float second = 1 / std::sqrt(squares(true));
    for (int b = 0; b < binCount_; ++b) {
      float scaled[4];
      store(scaled, cells_[b] * second);
      for (int cell = 0; cell < 4; ++cell) storeOne(to + cell * binCount_ + b, scaled[cell]);
    }
  }

 private:
  // The sum of all squares, and a little more. Where a bin is left over, its cells are added in one of two orders.
  float squares(bool inPairs) const {
    Lanes<float, 4> even = {_mm_setr_ps(0x1p-23f, 0, 0, 0)}, odd = {};
    int b = 0;
    for (; b + 1 < binCount_; b += 2) {
      even += cells_[b] * cells_[b];
      odd += cells_[b + 1] * cells_[b + 1];
    }
    float s[4], last[4];
    store(s, even + odd);
    const float sum = (s[0] + s[2]) + (s[1] + s[3]);
    if (b == binCount_) return sum;
    store(last, cells_[b] * cells_[b]);
    if (inPairs) return ((sum + last[0]) + last[2]) + (last[1] + last[3]);
    return (((sum + last[0]) + last[1]) + last[2]) + last[3];
  }

  int32_t binCount_;
  Lanes<float, 4> cells_[maxBins] = {};
};

// --- Descriptors --------------------------------------------------------------------------------------------------

// Writes a window's descriptor, the one with this number.
void describe(VekImagePoint window, size_t number, float* descriptors, const Votes& votes, const HogSpec& spec) {
  const VekHogConfig& c = spec.config;
  const int32_t across = blocksAlong(c.windowWidth, c), down = blocksAlong(c.windowHeight, c);
  const auto at = [&](size_t block) { return descriptors + block * spec.blockLength; };
  for (int32_t row = 0; row < down; ++row)
    for (int32_t column = 0; column < across; ++column) {
      const size_t block = number * across * down + (c.columnMajorBlocks ? column * down + row : row * across + column);
      const size_t pixel = (size_t)(window.y + row * c.blockStep) * votes.size.width + window.x + column * c.blockStep;
      PixelNote note = loadOne(votes.notes + pixel);
      if (note.block != 0) copyBytes(at(note.block - 1), at(block), spec.blockLength * sizeof(float));
      else Block(votes, pixel, spec).writeNormalised(at(block), c.clipLimit);
      if (block >= PixelNote::mostBlocks) continue;
      note.block = block + 1;  // the latest copy is the one most likely in the cache
      storeOne(votes.notes + pixel, note);
    }
}

template <class Layout, class T>
VekStatus hog(Layout, Image<const T> src, VekImageSize roi, const VekImagePoint* locations, int32_t locationCount,
              float* dst, const VekHogSpec* block, VekBorderMode mode, const T* value, void* workBuffer) {
  if (Check check = Check().pointers(block, src.data, dst, workBuffer, value)) return check;
  if (tagOf(block) != hogTag) return vekStatusSpecMismatch;
  const HogSpec spec(block);
  const VekHogConfig& c = spec.config;
  if (Check check = Check()
                        .strides(src.stride)
                        .require(src.stride % (int)sizeof(T) == 0, vekStatusMisalignedStep)
                        .require(roi.width >= c.windowWidth && roi.height >= c.windowHeight, vekStatusInvalidSize)
                        .require(locationCount >= 1, vekStatusInvalidArgument)
                        .require(locations != nullptr || locationCount == 1, vekStatusNullPointer)
                        .require(isUsualBorder(mode) || Border(mode).kind() == vekBorderMirrorSkipEdge,
                                 vekStatusBadBorderType))
    return check;

  // What whole steps of blocks cover. Beyond it lies the border.
  const auto covered = [&](int32_t length) { return length - (length - c.blockSide) % c.blockStep; };
  const Votes votes(WorkBuffer(workBuffer, workBufferSize(roi)), {covered(roi.width), covered(roi.height)});
  const auto forEachWindow = [&](auto f) {
    for (int32_t i = 0; i < locationCount; ++i) {
      const VekImagePoint at = locations ? loadOne(locations + i) : VekImagePoint{0, 0};
      if (at.x >= 0 && at.y >= 0 && at.x <= votes.size.width - c.windowWidth &&
          at.y <= votes.size.height - c.windowHeight)
        f(at);
    }
  };
  // The rectangle that the windows span.
  Span columns = {votes.size.width, 0}, rows = {votes.size.height, 0};
  forEachWindow([&](VekImagePoint at) {
    columns = {std::min(columns.first, at.x), std::max(columns.end, at.x + c.windowWidth)};
    rows = {std::min(rows.first, at.y), std::max(rows.end, at.y + c.windowHeight)};
  });
  findVotes<Layout>(src, borderOf<Layout>(mode, value), c.binCount, votes, columns, rows);
  size_t number = 0;
  forEachWindow([&](VekImagePoint at) { describe(at, number++, dst, votes, spec); });
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiHOGGetSize(const VekHogConfig* config, int32_t* specSize) {
  if (Check check = Check().pointers(specSize)) return check;
  if (Check check = checkConfig(config)) return check;
  return report(sizeOfSpec(*config), specSize);
}

VEK_EXPORT vekiHOGInit(const VekHogConfig* config, VekHogSpec* spec) {
  if (Check check = Check().pointers(config, spec)) return check;
  if (Check check = checkConfig(config)) return check;
  const int32_t cells = config->blockSide / config->cellSide, blockLength = cells * cells * config->binCount;
  const int64_t blocks =
      (int64_t)blocksAlong(config->windowWidth, *config) * blocksAlong(config->windowHeight, *config);
  if (blocks > INT32_MAX / (int)sizeof(float) / blockLength) return vekStatusBufferSizeTooLarge;
  WorkBuffer parts(spec, sizeOfSpec(*config));
  writeSpec(parts.take<HogHeader>(1, 1),
            HogHeader{hogTag, *config, cells, cells, blockLength, (int32_t)blocks * blockLength});
  findCellWeights(*config, parts.take<float>(4 * areaOf({config->blockSide, config->blockSide}), 1));
  return vekStatusOk;
}

VEK_EXPORT vekiHOGGetDescriptorSize(const VekHogSpec* spec, int32_t* descriptorSize) {
  if (Check check = Check().pointers(spec, descriptorSize)) return check;
  if (tagOf(spec) != hogTag) return vekStatusSpecMismatch;
  return report(HogSpec(spec).descriptorLength * sizeof(float), descriptorSize);
}

VEK_EXPORT vekiHOGGetBufferSize(const VekHogSpec* spec, VekImageSize roi, int32_t* bufferSize) {
  if (Check check = Check().pointers(spec, bufferSize)) return check;
  if (tagOf(spec) != hogTag) return vekStatusSpecMismatch;
  const VekHogConfig config = HogSpec(spec).config;
  if (roi.width < config.windowWidth || roi.height < config.windowHeight) return vekStatusInvalidSize;
  return report(workBufferSize(roi), bufferSize);
}

#define HOG(types, T, layout)                                                                                         \
  VEK_EXPORT vekiHOG_##types##_##layout##R(                                                                           \
      const T* src, int32_t srcStride, VekImageSize roi, const VekImagePoint* locations, int32_t locationCount,       \
      float* dst, const VekHogSpec* spec, VekBorderMode borderMode, ConstantFor<layout, T> borderValue,               \
      uint8_t* workBuffer) {                                                                                          \
    return hog(layout(), Image<const T>{src, srcStride}, roi, locations, locationCount, dst, spec, borderMode,        \
               pointerTo<T>(borderValue), workBuffer);                                                                \
  }
HOG(8u32f, uint8_t, C1)
HOG(8u32f, uint8_t, C3)
HOG(16s32f, int16_t, C1)
HOG(16s32f, int16_t, C3)
HOG(16u32f, uint16_t, C1)
HOG(16u32f, uint16_t, C3)
HOG(32f, float, C1)
HOG(32f, float, C3)
