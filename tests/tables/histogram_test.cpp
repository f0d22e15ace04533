/*
 * Checks histograms of bytes, words and floats against a binary search among the levels. A wrapper
 * asks for the sizes, allocates the spec and the buffer and initialises the spec; the comparison
 * reads the stored levels back from it, since integer types convert them, and counts by these. The
 * remaining tests cover given and evenly spaced levels, the sizes of specs and buffers, and which
 * error wins when several apply. Failed calls must leave specs and counters as they were.
 */
#include "vek/histogram.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <list>

#include "kit/arithmetic.h"
#include "kit/exceptions.h"
#include "kit/picture.h"

namespace {

constexpr float infinity = std::numeric_limits<float>::infinity();
using Levels = std::vector<std::vector<float>>;

// Levels in the form of the C interface: one pointer and one count per channel. The pointers refer
// to the vectors passed in, which must outlive this object, and there may be at most four
// channels.
struct Arguments {
  const float* levels[4] = {};
  int32_t counts[4] = {}, channels;

  explicit Arguments(const Levels& all) : channels((int32_t)all.size()) {
    for (int c = 0; c < channels; ++c) {
      levels[c] = all[c].data();
      counts[c] = (int32_t)all[c].size();
    }
  }
};

// Owns an initialised spec and the work buffer that goes with it. The constructors delegate in
// three steps, because the memory can only be allocated once its sizes are known.
class Histogram {
 public:
  Histogram(VekElementType type, const Levels& levels) : Histogram(type, Arguments(levels)) {}

  // Converts implicitly, so that a Histogram can be passed where the functions expect a spec.
  operator const VekHistogramSpec*() const { return spec_.as<VekHistogramSpec>(); }
  // Float specs need no buffer; their size of 0 becomes a null pointer, which the float functions
  // have to accept.
  uint8_t* buffer() const { return buffer_.size() == 0 ? nullptr : buffer_.begin(); }

  // Returns the levels as the spec holds them, which may differ from those given: for integers
  // -1.5 comes back as -1.
  Levels levels() const {
    Levels found;
    float* to[4];
    for (int c = 0; c < channels_; ++c) found.emplace_back(counts_[c]);
    for (int c = 0; c < channels_; ++c) to[c] = found[c].data();
    EXPECT_EQ(vekiHistogramGetLevels(*this, to), vekStatusOk);
    return found;
  }

 private:
  Histogram(VekElementType type, const Arguments& a)
      : Histogram(type, a, [&] {
          std::pair<int32_t, int32_t> sizes;
          // The size is asked for a single pixel, yet the buffer serves pictures of any size in
          // these tests.
          EXPECT_EQ(vekiHistogramGetBufferSize(type, {1, 1}, a.counts, a.channels, 0, &sizes.first, &sizes.second),
                    vekStatusOk);
          return sizes;
        }()) {}
  Histogram(VekElementType type, const Arguments& a, std::pair<int32_t, int32_t> sizes)
      : spec_(sizes.first), buffer_(sizes.second), channels_(a.channels), counts_(a.counts, a.counts + a.channels) {
    // The pointers in a are still valid here: the levels belong to the caller, and the temporary
    // Arguments lives until the outermost constructor is done.
    EXPECT_EQ(vekiHistogramInit(type, a.levels, a.counts, a.channels, spec_.as<VekHistogramSpec>()), vekStatusOk);
  }

  kit::CallerMemory spec_, buffer_;
  int32_t channels_;
  std::vector<int32_t> counts_;
};

// --- Counts -------------------------------------------------------------------------------------------------------

// Counts pictures of every shape, or one picture, and compares with a search among the levels.
template <class T, int channels>
void expectCounts(VekElementType type, const Levels& levels, auto function, auto... picture) {
  // The spec may have more channels than the picture; the first ones are used then.
  const Histogram histogram(type, levels);
  const Levels stored = histogram.levels();
  const auto expectFor = [&](const kit::Picture<T>& src) {
    std::vector<std::vector<uint32_t>> expected;
    // n levels bound n - 1 bins.
    for (int c = 0; c < channels; ++c) expected.emplace_back(stored[c].size() - 1);
    for (int y = 0; y < src.shape().height; ++y)
      for (int x = 0; x < src.shape().width; ++x)
        for (int c = 0; c < channels; ++c) {
          const float value = src(x, y, c);
          const auto& l = stored[c];
          // A bin includes its lower level and excludes its upper one, so a pixel equal to the
          // last level is not counted. The search finds the first level above the value, and the
          // bin begins one before it. Among the levels -1, 0, 0, 1 a 0 finds index 3 and goes to
          // bin 2, so the bin between the equal levels stays empty. NaN fails both comparisons and
          // is counted nowhere.
          if (value >= l.front() && value < l.back())
            ++expected[c][std::upper_bound(l.begin(), l.end(), value) - l.begin() - 1];
        }
    // Each channel has memory of its own. A list keeps the elements where they are while more are
    // added, so the pointers in bins stay valid.
    std::list<kit::CallerMemory> counters;
    uint32_t* bins[channels];
    for (int c = 0; c < channels; ++c)
      bins[c] = counters.emplace_back(expected[c].size() * sizeof(uint32_t)).template as<uint32_t>();
    EXPECT_EQ(function(src.data(), src.stride(), src.shape().size(), kit::perChannel<channels>(bins), histogram,
                       histogram.buffer()), vekStatusOk);
    // Copying expected just provides vectors of the right sizes; the counters overwrite their
    // contents.
    auto found = expected;
    for (int c = 0; c < channels; ++c)
      std::memcpy(found[c].data(), (const void*)bins[c], found[c].size() * sizeof(uint32_t));
    ASSERT_EQ(found, expected) << src.shape();
  };
  if constexpr (sizeof...(picture) > 0) (expectFor(picture), ...);
  else for (const kit::Shape& shape : kit::shapes()) expectFor(kit::Picture<T>::random(shape, channels, 1));
}

// Needs a count of at least 2, as it divides by count - 1.
std::vector<float> evenly(float first, float last, int count) {
  std::vector<float> levels;
  for (int k = 0; k < count; ++k) levels.push_back(first + (last - first) * k / (count - 1));
  return levels;
}

TEST(Histogram, Bytes) {
  // One list for each channel: a bin for every byte, levels outside the range of bytes and between
  // two of them, a single narrow bin that most values miss, and steps of 25.
  const Levels levels = {evenly(0, 256, 257), {-5, 3, 128.5f, 300, 400}, {10, 20}, evenly(0, 250, 11)};
  expectCounts<uint8_t, 1>(vekElement8u, levels, vekiHistogram_8u_C1R);
  expectCounts<uint8_t, 3>(vekElement8u, levels, vekiHistogram_8u_C3R);
  expectCounts<uint8_t, 4>(vekElement8u, levels, vekiHistogram_8u_C4R);
}

// More than a small counter holds, within a row and from row to row.
TEST(Histogram, ManyEqualBytes) {
  const Levels levels(3, evenly(0, 256, 257));
  // A counter of 16 bits ends at 65535. The first shape passes that within one row of 300001
  // pixels, the second only in its 131st row of 501.
  for (const kit::Shape& shape : {kit::Shape{300001, 2, 0, kit::GuardedMemory::endsAtGuard},
                                  kit::Shape{501, 600, 3, kit::GuardedMemory::endsAtGuard}}) {
    const auto flat = [&](int channels) {
      auto picture = kit::Picture<uint8_t>::random(shape, channels, 1);
      // Each channel has a value of its own, 9, 10 or 11, so that mixed-up channels would show.
      picture.forEach([](int, int, int channel, uint8_t& value) { value = (uint8_t)(9 + channel); });
      return picture;
    };
    expectCounts<uint8_t, 1>(vekElement8u, levels, vekiHistogram_8u_C1R, flat(1));
    expectCounts<uint8_t, 3>(vekElement8u, levels, vekiHistogram_8u_C3R, flat(3));
  }
}

// A few are sought among the levels; for many, each value has a counter.
TEST(Histogram, Words) {
  // The second list reaches beyond both kinds of words, and the third has fractions around 0,
  // where conversion to integers makes two levels equal.
  const Levels levels = {evenly(0, 65536, 257), {-40000, -32768, 0, 32768, 70000}, {-1.5f, -0.5f, 0.5f, 900}, {10, 20}};
#define EXPECT_COUNTS(T, type, channels)                                                                    \
  expectCounts<T, channels>(vekElement##type, levels, vekiHistogram_##type##_C##channels##R,                \
                            kit::Picture<T>::random(shape, channels, 1));
  // With a width of 53 that makes 212 and 16960 pixels.
  for (const int height : {4, 320}) {
    const kit::Shape shape = {53, height, 3, kit::GuardedMemory::endsAtGuard};
    EXPECT_COUNTS(uint16_t, 16u, 1)
    EXPECT_COUNTS(uint16_t, 16u, 3)
    EXPECT_COUNTS(uint16_t, 16u, 4)
    EXPECT_COUNTS(int16_t, 16s, 1)
    EXPECT_COUNTS(int16_t, 16s, 3)
    EXPECT_COUNTS(int16_t, 16s, 4)
  }
}

TEST(Histogram, Floats) {
  // Between infinite levels every finite value is counted, but infinity itself is not, since the
  // last level is excluded.
  const Levels uneven = {evenly(-800, 900, 257), {-infinity, 0, infinity}, {-1000, -999.5f, 0, 1, 2, 3}, {5, 6}};
  const Levels even = {evenly(-800, 900, 12), evenly(-700, 900, 6), evenly(0, 10, 5), {5, 6}};
  for (const Levels& levels : {uneven, even}) {
    expectCounts<float, 1>(vekElement32f, levels, vekiHistogram_32f_C1R);
    expectCounts<float, 3>(vekElement32f, levels, vekiHistogram_32f_C3R);
    expectCounts<float, 4>(vekElement32f, levels, vekiHistogram_32f_C4R);
  }
}

// Levels of every kind, and pixels that are levels, lie beside them or far away, or are no numbers.
TEST(Histogram, FloatsAtTheLevels) {
  const float largest = std::numeric_limits<float>::max(), smallest = std::numeric_limits<float>::denorm_min();
  std::vector<float> powers, crowd = evenly(0, 1, 400);
  // From 2^-149, the smallest float above 0, to 2^127, so the bins differ enormously in width.
  for (int e = -149; e < 128; e += 3) powers.push_back(std::ldexp(1.0f, e));
  // A wide last bin beside 399 narrow ones: dividing the range evenly would put all the narrow
  // ones in one place.
  crowd.push_back(1e6f);
  std::vector<float> open = evenly(0, 1, 256);
  open.insert(open.begin(), -infinity);
  open.push_back(infinity);
  std::vector<float> peak = {-infinity};  // on one side and on the other, in and among other crowds
  // The ninth power crowds the levels around 0 and spreads them towards -1e6 and 1e6.
  for (const float x : evenly(-1, 1, 501)) peak.push_back(std::pow(x, 9.0f) * 1e6f);
  peak.push_back(infinity);
  // Some of these strain the arithmetic: the distance from -largest to largest overflows a float,
  // as does that from -3e38 to 3e38, and 16777216, 16777218 and 16777220 are neighbouring floats
  // with nothing in between.
  const Levels cases = {{0, 1},
                        {-infinity, infinity},
                        {-infinity, 3, infinity},
                        {-largest, largest},
                        {-3e38f, 0, 3e38f},
                        {0, 1e-30f},
                        {-largest, -1, 0, largest, infinity},
                        {-smallest, 0, smallest},
                        {16777216, 16777218, 16777220},
                        evenly(-3, 5, 3000),
                        powers,
                        crowd,
                        open,
                        peak,
                        {0, 1, 1e6f}};
  for (const auto& levels : cases) {
    SCOPED_TRACE(testing::Message() << levels.size() << " levels from " << levels[0] << " to " << levels.back());
    std::vector<float> pixels = {-infinity, infinity, -0.0f, 0.0f, largest, -largest};
    for (const float level : levels) {
      const kit::MaskedExceptions masked;  // beyond the largest one
      // The level itself belongs to the bin it opens, and the float just below it to the one
      // before. Any rounding in the lookup would swap such neighbours.
      pixels.insert(pixels.end(), {level, std::nextafter(level, -infinity), std::nextafter(level, infinity)});
    }
    for (const int height : {1, 7}) {  // few pixels are looked up in another way
      kit::Picture<float> src({(int)pixels.size(), height, 1, kit::GuardedMemory::endsAtGuard}, 1);
      src.forEach([&](int x, int, int, float& value) { value = pixels[x]; });
      // The counts must not depend on the rounding mode or on flushing tiny results to zero. The
      // reference only compares, which neither of them affects.
      for (const unsigned mode : {_MM_ROUND_DOWN, _MM_ROUND_UP, _MM_FLUSH_ZERO_ON}) {
        const kit::Arithmetic set(mode);
        expectCounts<float, 1>(vekElement32f, {levels}, vekiHistogram_32f_C1R, src);
      }

      // Ordered comparisons with NaN raise the invalid exception, in the reference as well.
      const kit::MaskedExceptions masked;
      // Every third pixel becomes NaN, with the sign alternating between them, and must not be
      // counted.
      src.forEach([&](int x, int, int, float& value) { if (x % 3 == 0) value = x % 2 ? NAN : -NAN; });
      expectCounts<float, 1>(vekElement32f, {levels}, vekiHistogram_32f_C1R, src);
    }
  }
}

// --- Levels -------------------------------------------------------------------------------------------------------

TEST(HistogramSpec, GivenLevels) {
  // This is 2^31. Integer specs limit their levels to this magnitude, so infinity and 3e9 both end
  // there.
  const float last = 2147483648.0f;
  const Levels given = {{-1.5f, -0.5f, 0.5f, 1.5f}, {-infinity, 0, 3e9f}, {1, 2}};
  // Fractions are cut towards 0: -0.5 and 0.5 both become 0, and the equal levels are accepted.
  EXPECT_EQ(Histogram(vekElement16s, given).levels(), (Levels{{-1, 0, 0, 1}, {-last, 0, last}, {1, 2}}));
  EXPECT_EQ(Histogram(vekElement32f, given).levels(), given);
}

TEST(HistogramSpec, EvenLevels) {
  const float largest = std::numeric_limits<float>::max();
  const struct {
    VekElementType type;
    float first, last;
    std::vector<float> levels;
    VekStatus status;
  } cases[] = {
      {vekElement8u, 0, 256, {0, 64, 128, 192, 256}, vekStatusOk},
      {vekElement8u, 0, 2, {0, 0, 1, 2}, vekStatusRegionClippedWarning},
      {vekElement16s, -10.5f, 10.5f, {-10, 0, 10}, vekStatusOk},
      {vekElement16u, 100, infinity, {100, 2147483648.0f}, vekStatusOk},
      {vekElement32f, 0.1f, 0.7f, {0.1f, 0.7f}, vekStatusOk},
      {vekElement32f, 0, 2, {0, 0.5f, 1, 1.5f, 2}, vekStatusOk},
      {vekElement32f, -largest, largest, {-largest, 0, largest}, vekStatusOk},
      {vekElement32f, -infinity, infinity, {-infinity, infinity}, vekStatusOk},
      {vekElement32f, -1, 1, {-1, -0.8f, -0.6f, -0.4f, -0.2f, 0, 0.2f, 0.4f, 0.6f, 0.8f, 1}, vekStatusOk},
      {vekElement32f, 0, 1, [] {
         std::vector<float> greys;  // each has a bin of its own
         for (int k = 0; k < 256; ++k) greys.push_back((float)k / 255);
         return greys;
       }(), vekStatusOk},
  };
  for (const auto& c : cases) {
    const int32_t count = (int32_t)c.levels.size();
    // A spec takes 48 bytes and 4 for each level.
    const kit::CallerMemory memory(48 + 4 * count);
    auto* const spec = memory.as<VekHistogramSpec>();
    std::vector<float> levels(count);
    float* const to = levels.data();
    EXPECT_EQ(vekiHistogramUniformInit(c.type, &c.first, &c.last, &count, 1, spec), c.status);
    EXPECT_EQ(vekiHistogramGetLevels(spec, &to), vekStatusOk);
    EXPECT_EQ(levels, c.levels);
  }
}

// --- Sizes and checks ---------------------------------------------------------------------------------------------

TEST(HistogramSpec, Sizes) {
  // Sizes for three channels: 48 + 4 * (5 + 2 + 3) = 88 bytes. The buffer has 4 bytes for each
  // possible value and channel: 256 * 4 * 3 = 3072 for bytes, 65536 * 4 = 262144 for one channel
  // of words.
  const int32_t counts[4] = {5, 2, 3, 4}, tooFew[3] = {5, 2, 1}, many[4] = {INT32_MAX, INT32_MAX, 2, 2};
  const struct {
    VekElementType type;
    VekImageSize roi;
    const int32_t* counts;
    int32_t channels;
    VekStatus status;
    int32_t specSize, bufferSize;
  } cases[] = {
      {vekElement8u, {9, 9}, counts, 3, vekStatusOk, 88, 3072},
      {vekElement16u, {9, 9}, counts, 1, vekStatusOk, 68, 262144},
      {vekElement16s, {9, 9}, counts, 4, vekStatusOk, 104, 1048576},
      {vekElement32f, {9, 9}, counts, 3, vekStatusOk, 88, 0},
      {vekElement64f, {9, 9}, counts, 3, vekStatusUnsupportedDataType, 88, 0},
      {vekElement64f, {9, 9}, many, 4, vekStatusBufferSizeTooLarge, -1, -1},
      {vekElement64f, {9, 9}, tooFew, 3, vekStatusTooFewHistogramLevels, -1, -1},
      {vekElement64f, {9, 9}, tooFew, 2, vekStatusUnsupportedChannelCount, -1, -1},
      {vekElement64f, {0, 9}, tooFew, 2, vekStatusInvalidSize, -1, -1},
      {vekElement64f, {0, 9}, nullptr, 2, vekStatusNullPointer, -1, -1},
  };
  for (const auto& c : cases) {
    int32_t specSize = -1, bufferSize = -1;
    EXPECT_EQ(vekiHistogramGetBufferSize(c.type, c.roi, c.counts, c.channels, 0, &specSize, &bufferSize), c.status);
    EXPECT_EQ(specSize, c.specSize) << c.status;
    EXPECT_EQ(bufferSize, c.bufferSize) << c.status;
  }
}

// A failed initialisation leaves what was there.
TEST(HistogramSpec, ChecksOfTheInitialisations) {
  uint8_t memory[48 + 4 * 9], before[sizeof(memory)];
  auto* const spec = (VekHistogramSpec*)memory;
  const kit::MaskedExceptions masked;
  // NaN among the levels breaks their order, because it is not above the level before it.
  const float up[3] = {1, 2, 3}, same[3] = {1, 2, 2}, noNumber[3] = {1, NAN, 3};
  const float *good[4] = {up, up, up}, *noSecond[4] = {up, nullptr, up}, *equal[4] = {up, same, up},
              *undefined[4] = {up, up, noNumber};
  const int32_t counts[3] = {3, 3, 3}, tooFew[3] = {3, 3, 1};
  ASSERT_EQ(vekiHistogramInit(vekElement16s, good, counts, 3, spec), vekStatusOk);
  // The valid spec is kept for comparison after all the failing calls.
  std::memcpy(before, memory, sizeof(memory));

  EXPECT_EQ(vekiHistogramInit(vekElement64f, nullptr, counts, 2, spec), vekStatusUnsupportedDataType);
  EXPECT_EQ(vekiHistogramInit(vekElement16s, nullptr, counts, 2, spec), vekStatusNullPointer);
  EXPECT_EQ(vekiHistogramInit(vekElement16s, good, counts, 2, spec), vekStatusUnsupportedChannelCount);
  // Channels are checked one after the other: the null pointer of the second is found before the
  // third's count of 1. The next call shows the same with equal levels.
  EXPECT_EQ(vekiHistogramInit(vekElement16s, noSecond, tooFew, 3, spec), vekStatusNullPointer);
  // Given levels must rise strictly, although different ones may become equal when converted to
  // integers.
  EXPECT_EQ(vekiHistogramInit(vekElement16s, equal, tooFew, 3, spec), vekStatusLowerAboveUpper);
  EXPECT_EQ(vekiHistogramInit(vekElement16s, good, tooFew, 3, spec), vekStatusTooFewHistogramLevels);
  EXPECT_EQ(vekiHistogramInit(vekElement32f, undefined, counts, 3, spec), vekStatusLowerAboveUpper);

  const float lower[3] = {-infinity, 2, 3}, upper[3] = {7, 8, 3};
  EXPECT_EQ(vekiHistogramUniformInit(vekElement64f, nullptr, upper, counts, 2, spec), vekStatusUnsupportedDataType);
  EXPECT_EQ(vekiHistogramUniformInit(vekElement8u, lower, nullptr, counts, 2, spec), vekStatusNullPointer);
  EXPECT_EQ(vekiHistogramUniformInit(vekElement8u, lower, upper, counts, 2, spec), vekStatusUnsupportedChannelCount);
  // In the third channel both limits are 3, which is wrong too, but the count is checked first.
  EXPECT_EQ(vekiHistogramUniformInit(vekElement8u, up, upper, tooFew, 3, spec), vekStatusTooFewHistogramLevels);
  EXPECT_EQ(vekiHistogramUniformInit(vekElement8u, up, upper, counts, 3, spec), vekStatusLowerAboveUpper);
  // Three even levels cannot be placed between -infinity and 7. Two infinite ends pass only where
  // there are no levels between them.
  EXPECT_EQ(vekiHistogramUniformInit(vekElement32f, lower, upper, counts, 1, spec), vekStatusLowerAboveUpper);
  EXPECT_EQ(vekiHistogramUniformInit(vekElement32f, noNumber + 1, upper, counts, 1, spec), vekStatusLowerAboveUpper);
  EXPECT_EQ(std::memcmp(memory, before, sizeof(memory)), 0);

  float* levels[3] = {};
  // Memory without an initialised spec has to be recognised and refused.
  std::memset(memory, 0, sizeof(memory));
  EXPECT_EQ(vekiHistogramGetLevels(spec, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiHistogramGetLevels(spec, levels), vekStatusInvalidArgument);
}

TEST(Histogram, Checks) {
  const Histogram bytes(vekElement8u, {{0, 256}, {0, 256}, {0, 256}}), floats(vekElement32f, {{0, 256}});
  uint8_t image[12] = {}, buffer[4096];
  uint32_t bin[4] = {77, 77, 77, 77};
  uint32_t *bins[4] = {bin, bin + 1, bin + 2, bin + 3}, *noThird[4] = {bin, bin, nullptr, bin};
  const VekImageSize one = {1, 1}, none = {1, 0};
  // A null pointer in any channel's place counts as a null argument, and is reported before the
  // size of 0.
  EXPECT_EQ(vekiHistogram_8u_C3R(image, 2, none, noThird, bytes, buffer), vekStatusNullPointer);
  EXPECT_EQ(vekiHistogram_8u_C3R(image, 2, none, bins, bytes, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiHistogram_8u_C3R(image, 2, none, bins, bytes, buffer), vekStatusInvalidSize);
  // Three bytes do not fit a stride of 2; this is reported before the spec of the wrong type.
  EXPECT_EQ(vekiHistogram_8u_C3R(image, 2, one, bins, floats, buffer), vekStatusInvalidStep);
  EXPECT_EQ(vekiHistogram_8u_C1R(image, 2, one, nullptr, bytes, buffer), vekStatusNullPointer);
  EXPECT_EQ(vekiHistogram_8u_C1R(image, 2, one, bin, floats, buffer), vekStatusInvalidArgument);
  // The spec has three channels, one too few for this layout.
  EXPECT_EQ(vekiHistogram_8u_C4R(image, 4, one, bins, bytes, buffer), vekStatusInvalidArgument);
  EXPECT_EQ(vekiHistogram_32f_C1R((float*)image, 4, one, bin, bytes, nullptr), vekStatusInvalidArgument);
  EXPECT_EQ(bin[0], 77u);
  EXPECT_EQ(vekiHistogram_8u_C1R(image, 2, one, bin, bytes, buffer), vekStatusOk);
  EXPECT_EQ(vekiHistogram_32f_C1R((float*)image, 4, one, bin + 1, floats, nullptr), vekStatusOk);
  // The counts replace the 77 that was there instead of adding to it.
  EXPECT_EQ(bin[0], 1u);
  EXPECT_EQ(bin[1], 1u);
  // Specs for one kind of integers serve the others.
  const kit::CallerMemory large(262144);
  EXPECT_EQ(vekiHistogram_16u_C1R((uint16_t*)image, 2, one, bin + 2, bytes, large.begin()), vekStatusOk);
  EXPECT_EQ(bin[2], 1u);
}

}  // namespace
