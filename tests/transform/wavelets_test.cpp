/*
 * Checks the forward and inverse wavelet transforms, for one and three channels, against sums
 * written out directly over the taps. Each run follows the library's order of calls: ask for the
 * sizes, initialise the spec from the taps, then transform with spec and work buffer, all of which
 * Memory and Bordered prepare. Whole numbers make the sums exact, so results are compared for
 * equality whatever the order of adding; a test with fractions pins that order by checksums. The
 * last tests pin the reported sizes and which fault is reported first.
 */
#include "vek/wavelet.h"

#include <algorithm>
#include <vector>

#include "kit/checksum.h"
#include "kit/picture.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

// Taps are whole numbers, so that every sum is exact.
struct Filter {
  int length, anchor;
  std::vector<float> taps;

  Filter(int length, int anchor) : length(length), anchor(anchor), taps(length) {
    std::mt19937 generator(10 * length + anchor);
    // The cast to int comes before the subtraction, which would wrap around in unsigned numbers.
    // Taps run from -3 to 3 and pixels from -100 to 100, so even 13 by 13 taps sum to at most 169
    // * 9 * 100 = 152100, which a float holds exactly.
    for (float& tap : taps) tap = (float)((int)(generator() % 7) - 3);
  }
};
struct Filters {
  Filter low, high;
};
// The pairs mix odd and even lengths, unequal lengths of low and high, and anchors on the first
// tap, the last tap and between, as each of these changes the borders that are read.
const Filters filterPairs[] = {{{2, 0}, {2, 0}}, {{2, 1}, {2, 1}}, {{3, 1}, {5, 2}}, {{9, 4}, {7, 3}},
                               {{4, 3}, {6, 0}}, {{13, 12}, {2, 1}}, {{8, 3}, {8, 4}}};

// How far an image reaches beyond its edges.
struct Border {
  int before, after;
};

// An image with exactly the borders that may be read.
struct Bordered {
  Border across, down;
  Picture<float> picture;

  // The picture covers the image and its borders, and all of it is random, so a pixel taken from
  // the wrong place in the border changes the sums.
  Bordered(kit::Shape shape, int channels, Border across, Border down, unsigned seed)
      : across(across), down(down),
        picture({shape.width + across.before + across.after, shape.height + down.before + down.after, shape.gap,
                 shape.edge}, channels) {
    std::mt19937 generator(seed);
    picture.forEach([&](int, int, int, float& value) { value = (float)((int)(generator() % 201) - 100); });
  }
  // Points at the image's own first pixel; the border before it is reached with negative offsets.
  float* data() const { return picture.data(across.before, down.before); }
  int32_t stride() const { return picture.stride(); }
  // Coordinates are the image's, from -before up to the size plus after - 1. The result is a
  // double, so that the expected sums are made in double.
  double operator()(int x, int y, int c) const { return picture(x + across.before, y + down.before, c); }
};

// A spec and a work buffer of the sizes that the library asks for, at any address.
struct Memory {
  kit::CallerMemory spec, work;

  // The sizes have to be known before spec and work can be allocated, so the query runs in the
  // delegated constructor's argument and init only afterwards.
  Memory(auto query, auto init, int channels, const Filters& filters)
      : Memory(sizes(query, channels, filters)) {
    const auto& [low, high] = filters;
    initialise(init, low, high);
  }
  // The type comes from the parameter that the object is passed to, so one Memory serves forward
  // and inverse transforms alike.
  template <class Spec>
  operator const Spec*() const { return reinterpret_cast<const Spec*>(spec.begin()); }

 private:
  struct Sizes {
    int32_t spec, work;
  };
  explicit Memory(Sizes sizes) : spec(sizes.spec), work(sizes.work) {}
  static Sizes sizes(auto query, int channels, const Filters& f) {
    Sizes sizes = {};
    // A fatal assertion needs a function that returns void, so this one only records the failure.
    EXPECT_EQ(query(channels, f.low.length, f.low.anchor, f.high.length, f.high.anchor, &sizes.spec, &sizes.work),
              vekStatusOk);
    return sizes;
  }
  template <class Spec>
  void initialise(VekStatus(VEK_CALL* init)(Spec*, const float*, int32_t, int32_t, const float*, int32_t, int32_t),
                  const Filter& low, const Filter& high) {
    // The taps are handed over in memory that lives only until this function returns, while the
    // transform runs later: the spec must have taken what it needs from them by then.
    const kit::CallerMemory lowTaps(low.length * sizeof(float)), highTaps(high.length * sizeof(float));
    std::memcpy(lowTaps.begin(), low.taps.data(), lowTaps.size());
    std::memcpy(highTaps.begin(), high.taps.data(), highTaps.size());
    EXPECT_EQ(init(reinterpret_cast<Spec*>(spec.begin()), lowTaps.as<const float>(), low.length, low.anchor,
                   highTaps.as<const float>(), high.length, high.anchor), vekStatusOk);
  }
};

// These are sizes of bands; the images are twice as wide and high. Height, gap and guarded end
// vary with i instead of being combined: i = 4 gives width 7, height 2, gap 4 and an end at the
// guard.
std::vector<kit::Shape> bandShapes() {
  std::vector<kit::Shape> shapes;
  int i = 0;
  for (const int width : {1, 2, 3, 4, 7, 13, 256, 261})
    shapes.push_back({width, 1 + i % 3, i % 5, i % 2 ? GuardedMemory::beginsAtGuard : GuardedMemory::endsAtGuard}), ++i;
  return shapes;
}

// --- Forward ------------------------------------------------------------------------------------------------------

void expectBands(int channels, auto init, auto run) {
  for (const Filters& filters : filterPairs) {
    const auto& [low, high] = filters;
    // The sum below reads columns 2 * x + anchor - k. At x = 0 the last tap reaches length - 1 -
    // anchor pixels before the image; at the last x, tap 0 reaches anchor - 1 beyond it. Taps {9,
    // 4} and {7, 3} give 4 before and 3 after. With both anchors 0, after is -1: the last column
    // and row are never read, and the picture leaves them out.
    const Border border = {std::max(low.length - low.anchor, high.length - high.anchor) - 1,
                           std::max(low.anchor, high.anchor) - 1};
    for (const kit::Shape& shape : bandShapes()) {
      const Memory memory(vekiWTFwdGetSize_32f, init, channels, filters);
      const Bordered src({2 * shape.width, 2 * shape.height, shape.gap, shape.edge}, channels, border, border, 3);
      Picture<float> bands[] = {{shape, channels}, {shape, channels}, {shape, channels}, {shape, channels}};
      auto& [approx, vertDetail, horzDetail, diagDetail] = bands;
      ASSERT_EQ(run(src.data(), src.stride(), approx.data(), approx.stride(), vertDetail.data(), vertDetail.stride(),
                    horzDetail.data(), horzDetail.stride(), diagDetail.data(), diagDetail.stride(), shape.size(),
                    memory, memory.work.begin()), vekStatusOk);
      for (int i = 0; i < 4; ++i) {
        // Bit 0 of the index picks the filter down the columns and bit 1 the one along the rows,
        // so band 1, vertDetail, is high down and low along, and band 2, horzDetail, the reverse.
        const Filter &down = i % 2 ? high : low, &along = i / 2 ? high : low;
        auto expected = bands[i];
        expected.forEach([&](int x, int y, int c, float& value) {
          double sum = 0;
          // A convolution at every second pixel: taps run against the pixels, so with anchor 4 and
          // 9 taps, x = 0 reads columns 4 down to -4.
          for (int j = 0; j < down.length; ++j)
            for (int k = 0; k < along.length; ++k)
              sum += down.taps[j] * along.taps[k] * src(2 * x + along.anchor - k, 2 * y + down.anchor - j, c);
          value = (float)sum;
        });
        ASSERT_EQ(bands[i], expected) << "band " << i << ", " << shape << ", " << low.length << " and " << high.length
                                      << " taps";
      }
    }
  }
}

TEST(Wavelet, SplitsAnImageIntoBands) {
  expectBands(1, vekiWTFwdInit_32f_C1R, vekiWTFwd_32f_C1R);
  expectBands(3, vekiWTFwdInit_32f_C3R, vekiWTFwd_32f_C3R);
}

// --- Inverse ------------------------------------------------------------------------------------------------------

void expectImage(int channels, auto init, auto run) {
  for (const Filters& filters : filterPairs) {
    const auto& [low, high] = filters;
    // Taps meet only every second position here, so borders are about half as wide as in the
    // forward transform. Nine taps with anchor 4 need (9 - 1 - 4) / 2 = 2 before and 5 / 2 = 2
    // after; six taps with anchor 0 need 2 and 0.
    const auto border = [](const Filter& f) { return Border{(f.length - 1 - f.anchor) / 2, (f.anchor + 1) / 2}; };
    for (const kit::Shape& shape : bandShapes()) {
      const Memory memory(vekiWTInvGetSize_32f, init, channels, filters);
      // Each band's borders follow its own two filters, first across, then down. Different seeds
      // make bands that are mistaken for each other show.
      const Bordered approx(shape, channels, border(low), border(low), 3),
          vertDetail(shape, channels, border(low), border(high), 4),
          horzDetail(shape, channels, border(high), border(low), 5),
          diagDetail(shape, channels, border(high), border(high), 6);
      const auto sum = [](const Bordered& band, const Filter& down, const Filter& along, int x, int y, int c) {
        double sum = 0;
        // Starting at the parity of y + anchor keeps the difference even, so the division by 2 is
        // exact below zero too. Along a row, x = 1 with anchor 4 and nine taps uses k = 1, 3, 5, 7
        // and reads band columns 2, 1, 0, -1.
        for (int j = (y + down.anchor) % 2; j < down.length; j += 2)
          for (int k = (x + along.anchor) % 2; k < along.length; k += 2)
            sum += down.taps[j] * along.taps[k] * band((x + along.anchor - k) / 2, (y + down.anchor - j) / 2, c);
        return sum;
      };
      // Random values from the start make a pixel that the transform leaves out differ from the
      // expected one.
      auto dst = Picture<float>::random({2 * shape.width, 2 * shape.height, shape.gap, shape.edge}, channels, 7);
      auto expected = dst;
      expected.forEach([&](int x, int y, int c, float& value) {
        value = (float)(sum(approx, low, low, x, y, c) + sum(vertDetail, high, low, x, y, c) +
                        sum(horzDetail, low, high, x, y, c) + sum(diagDetail, high, high, x, y, c));
      });
      ASSERT_EQ(run(approx.data(), approx.stride(), vertDetail.data(), vertDetail.stride(), horzDetail.data(),
                    horzDetail.stride(), diagDetail.data(), diagDetail.stride(), shape.size(), dst.data(),
                    dst.stride(), memory, memory.work.begin()), vekStatusOk);
      // Adding 0.0f turns -0.0f into +0.0f and leaves other values as they are.
      dst.forEach([](int, int, int, float& value) { value += 0.0f; });  // zeros may be negative
      ASSERT_EQ(dst, expected) << shape << ", " << low.length << " and " << high.length << " taps";
    }
  }
}

TEST(Wavelet, MakesAnImageOfBands) {
  expectImage(1, vekiWTInvInit_32f_C1R, vekiWTInv_32f_C1R);
  expectImage(3, vekiWTInvInit_32f_C3R, vekiWTInv_32f_C3R);
}

// --- Order of the sums --------------------------------------------------------------------------------------------

// Fractions round at every step: results whose sums are made in the right order have these checksums.
TEST(Wavelet, AddsInItsOrder) {
  const float low[] = {0.027f, -0.016f, -0.078f, 0.267f, 0.603f, 0.267f, -0.078f, -0.016f, 0.027f};
  const float high[] = {0.046f, -0.029f, -0.296f, 0.558f, -0.296f, -0.029f, 0.046f};
  // Room for the borders of these taps: 4 before and 3 after in the source, 2 on either side in
  // the bands.
  constexpr int width = 5, height = 2, sourceWidth = 2 * width + 7, bandWidth = width + 4;
  const auto noise = [](size_t count) {
    uint32_t state = 1;
    std::vector<float> values(count);
    for (float& value : values) {
      // The upper 24 bits of the state fit a float exactly, so the values are the same everywhere.
      // They lie from -128 to just below 128; the first state, 1015568748, gives about -67.47.
      state = state * 1664525 + 1013904223;
      value = (state >> 8) / 65536.0f - 128;
    }
    return values;
  };
  const auto checksum = [](const std::vector<float>& values) {
    kit::Checksum sum;
    for (const float value : values) sum.add(value);
    return sum;
  };
  // For these taps the queries report at most 896 bytes of spec and 12484 of work, as the test of
  // the sizes below shows. Both kinds of spec share one memory, so every run needs its own init
  // just before it.
  alignas(16) uint8_t spec[1024], work[16384];
  const auto forwardSpec = reinterpret_cast<VekWaveletFwdSpec*>(spec);
  const auto inverseSpec = reinterpret_cast<VekWaveletInvSpec*>(spec);

  const auto forward = [&](int channels, auto init, auto run) {
    init(forwardSpec, low, 9, 4, high, 7, 3);
    const std::vector<float> src = noise((2 * height + 7) * sourceWidth * channels);
    std::vector<float> bands(4 * height * width * channels);
    const int32_t srcStride = sourceWidth * channels * 4, stride = width * channels * 4;
    const auto band = [&](int i) { return bands.data() + i * height * width * channels; };
    // Skips four rows and four pixels of border: 4 * (17 + 1) = 72 floats with one channel.
    // Strides are in bytes, hence the factor 4 in them.
    run(src.data() + 4 * (sourceWidth + 1) * channels, srcStride, band(0), stride, band(1), stride, band(2), stride,
        band(3), stride, {width, height}, forwardSpec, work);
    return checksum(bands);
  };
  EXPECT_EQ(forward(1, vekiWTFwdInit_32f_C1R, vekiWTFwd_32f_C1R), 0x50b80e22u);
  EXPECT_EQ(forward(3, vekiWTFwdInit_32f_C3R, vekiWTFwd_32f_C3R), 0x673494bau);

  const auto inverse = [&](int channels, auto init, auto run) {
    init(inverseSpec, low, 9, 4, high, 7, 3);
    const std::vector<float> bands = noise(4 * (height + 4) * bandWidth * channels);
    std::vector<float> dst(4 * height * width * channels);
    const int32_t stride = bandWidth * channels * 4;
    // Bands lie one below the other, each with two rows and two columns of border before it. With
    // one channel, band 1 begins at (6 + 2) * 9 + 2 = 74 floats.
    const auto band = [&](int i) { return bands.data() + ((i * (height + 4) + 2) * bandWidth + 2) * channels; };
    run(band(0), stride, band(1), stride, band(2), stride, band(3), stride, {width, height}, dst.data(),
        2 * width * channels * 4, inverseSpec, work);
    return checksum(dst);
  };
  EXPECT_EQ(inverse(1, vekiWTInvInit_32f_C1R, vekiWTInv_32f_C1R), 0xf5cfdfbdu);
  EXPECT_EQ(inverse(3, vekiWTInvInit_32f_C3R, vekiWTInv_32f_C3R), 0x7b53a044u);
}

// --- Sizes and refusals -------------------------------------------------------------------------------------------

TEST(Wavelet, ReportsTheSizesThatCallersKnow) {
  const struct {
    Filters f;
    int32_t sizes[4][2];  // forward C1 and C3, inverse C1 and C3: spec and buffer
  } known[] = {{{{2, 0}, {2, 0}}, {{304, 4112}, {304, 12304}, {432, 2064}, {464, 6160}}},
               {{{2, 1}, {2, 1}}, {{304, 4112}, {304, 12304}, {432, 2100}, {464, 6204}}},
               {{{9, 4}, {7, 3}}, {{656, 4172}, {640, 12484}, {896, 2108}, {720, 6260}}}};
  for (const auto& [f, sizes] : known)
    for (int i = 0; i < 4; ++i) {
      int32_t spec = 0, buffer = 0;
      // Odd i stands for three channels, so i = 3 asks for the inverse of three: 464 and 6160
      // bytes with the first filters.
      const auto query = i < 2 ? vekiWTFwdGetSize_32f : vekiWTInvGetSize_32f;
      EXPECT_EQ(query(i % 2 ? 3 : 1, f.low.length, f.low.anchor, f.high.length, f.high.anchor, &spec, &buffer),
                vekStatusOk);
      EXPECT_EQ(spec, sizes[i][0]) << i;
      EXPECT_EQ(buffer, sizes[i][1]) << i;
    }
}

TEST(Wavelet, RefusesWhatItCannotDo) {
  // Most calls have several faults at once, and the status tells which check comes first: null
  // pointers, then the channel count, then lengths, then anchors. A length of 1 is refused, as is
  // one of 1 << 30, and an anchor must lie from 0 to length - 1. Refused queries leave the outputs
  // at -1.
  int32_t spec = -1, buffer = -1;
  EXPECT_EQ(vekiWTFwdGetSize_32f(4, 1, 0, 2, 0, &spec, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiWTFwdGetSize_32f(4, 1, 0, 2, 0, &spec, &buffer), vekStatusUnsupportedChannelCount);
  EXPECT_EQ(vekiWTInvGetSize_32f(1, 2, 2, 1, 0, &spec, &buffer), vekStatusInvalidSize);
  EXPECT_EQ(vekiWTInvGetSize_32f(3, 2, 2, 2, 0, &spec, &buffer), vekStatusAnchorOutsideMask);
  EXPECT_EQ(vekiWTFwdGetSize_32f(1, 1 << 30, 0, 2, 0, &spec, &buffer), vekStatusInvalidSize);
  EXPECT_EQ(spec, -1);
  EXPECT_EQ(buffer, -1);

  const float taps[] = {1, 1};
  alignas(16) uint8_t memory[512] = {};
  const auto fwd = reinterpret_cast<VekWaveletFwdSpec*>(memory);
  const auto inv = reinterpret_cast<VekWaveletInvSpec*>(memory);
  // Init keeps the same order: the null taps win over the length of 1, and that length over the
  // anchor of -1.
  EXPECT_EQ(vekiWTFwdInit_32f_C1R(fwd, taps, 1, 0, nullptr, 2, 0), vekStatusNullPointer);
  EXPECT_EQ(vekiWTInvInit_32f_C3R(inv, taps, 2, -1, taps, 1, 0), vekStatusInvalidSize);
  EXPECT_EQ(vekiWTInvInit_32f_C1R(inv, taps, 2, -1, taps, 2, 0), vekStatusAnchorOutsideMask);

  // A foreign spec comes before the images, except in the forward transform of one channel.
  float a[4] = {}, *const none = nullptr;
  uint8_t work[16384];
  const auto forward = [&](auto run, float* src, VekImageSize size, int32_t stride) {
    return run(src, stride, a, 4, a, 4, a, 4, a, 4, size, fwd, work);
  };
  const auto inverse = [&](auto run, float* dst, VekImageSize size, int32_t stride) {
    return run(a, 4, a, 4, a, 4, a, 4, size, dst, stride, inv, work);
  };
  // From here on the memory holds an inverse spec for one channel. Seen through fwd it is foreign
  // to both forward transforms, and it is foreign to the inverse of three channels as well.
  vekiWTInvInit_32f_C1R(inv, taps, 2, 0, taps, 2, 0);
  EXPECT_EQ(forward(vekiWTFwd_32f_C1R, none, {0, 1}, 0), vekStatusNullPointer);
  EXPECT_EQ(forward(vekiWTFwd_32f_C3R, none, {0, 1}, 0), vekStatusSpecMismatch);
  EXPECT_EQ(forward(vekiWTFwd_32f_C1R, a, {0, 1}, 0), vekStatusSpecMismatch);
  EXPECT_EQ(inverse(vekiWTInv_32f_C3R, none, {0, 1}, 0), vekStatusSpecMismatch);
  // With the right spec the order is null pointer, size, step; each call mends the fault that the
  // one before it reported.
  EXPECT_EQ(inverse(vekiWTInv_32f_C1R, none, {0, 1}, 0), vekStatusNullPointer);
  EXPECT_EQ(inverse(vekiWTInv_32f_C1R, a, {0, 1}, 0), vekStatusInvalidSize);
  EXPECT_EQ(inverse(vekiWTInv_32f_C1R, a, {1, 1}, 0), vekStatusInvalidStep);
  // Overwrites the same memory with a forward spec for three channels, so that the forward
  // transform gets past the check of its spec.
  vekiWTFwdInit_32f_C3R(fwd, taps, 2, 0, taps, 2, 0);
  EXPECT_EQ(forward(vekiWTFwd_32f_C3R, none, {0, 1}, 0), vekStatusNullPointer);
  EXPECT_EQ(forward(vekiWTFwd_32f_C3R, a, {1, 0}, 0), vekStatusInvalidSize);
  EXPECT_EQ(forward(vekiWTFwd_32f_C3R, a, {1, 1}, 0), vekStatusInvalidStep);
}

}  // namespace
