// Volumes of as many voxels as the images have pixels. Beside each operation stands the same method on an image.
#include <memory>
#include <vector>

#include "kit/bench.h"
#include "vek/generalfilter.h"
#include "vek/remap.h"
#include "vek/resize.h"
#include "vek/volume.h"
#include "vek/warpbilinear.h"

namespace {

constexpr VekVolumeSize size = {128, 135, 120};
constexpr VekVolumeBox whole = {0, 0, 0, 128, 135, 120};
// The volumes live in the memory of the images, so they must not hold more: 128 * 135 * 120 =
// 2073600, as many as 1920 * 1080 pixels. Equal counts also make the times comparable.
static_assert(size.width * size.height * size.depth == bench::size.width * bench::size.height);

// A light turn, and back.
const double turn[3][4] = {{0.99, 0.1, 0.02, 1.3}, {-0.1, 0.99, 0.03, 7.2}, {0.02, -0.03, 0.99, 1.1}};
// The leading zeros are the factors of x * y, which turns the bilinear warp into an affine one.
// What remains is a rotation, as 0.995 * 0.995 + 0.0998 * 0.0998 is about 1, with the same shifts
// in x and y as turn.
const double planeTurn[2][4] = {{0, 0.995, 0.0998, 1.3}, {0, -0.0998, 0.995, 7.2}};

// Where the voxels of a volume, or the pixels of an image, come from: near their own places.
struct Maps {
  std::vector<float> x, y, z;

  // i varies fastest, then rows, then slices, so a voxel's place is i + width * (k + height * l),
  // which the steps mapRow and mapRow * size.height rely on. For i = 100, k = 10, l = 5 the maps
  // give x = 99.4, y = 11 and z = 5.1.
  Maps(int width, int height, int depth) {
    for (int l = 0; l < depth; ++l)
      for (int k = 0; k < height; ++k)
        for (int i = 0; i < width; ++i) {
          x.push_back(0.99f * i + 0.01f * k + 0.3f);
          y.push_back(0.98f * k + 0.01f * i + 0.2f);
          z.push_back(0.98f * l + 0.01f * k + 0.1f);
        }
  }
};
// Made on the first call and then shared by the volume remaps of all types and methods. Filling
// the maps while registered is initialized would cost some 25 MB even if no remap is run.
const Maps& volumeMaps() {
  static const Maps maps(size.width, size.height, size.depth);
  return maps;
}
// A depth of 1 makes this a single slice; z is filled too, but the image remap takes only x and y.
const Maps& imageMaps() {
  static const Maps maps(bench::size.width, bench::size.height, 1);
  return maps;
}

// Expands to four benchmarks joined by commas, without a last one, so that it can stand in the
// initializer of registered. Volume steps are in bytes and without gaps: for 16u a row is 256 and
// a slice 256 * 135 = 34560, while the maps, being floats, have rows of 512 whatever T is.
#define SAMPLED(type, T, name, method)                                                                               \
  bench::add<T>("volume remap " name " " #type, 1, [](const bench::Images<T>& i) {                                   \
    const int32_t row = size.width * sizeof(T), mapRow = size.width * 4;                                             \
    const Maps& m = volumeMaps();                                                                                    \
    vekrRemap_##type##_C1V(i.src1, size, row, row * size.height, whole, m.x.data(), m.y.data(), m.z.data(), mapRow,  \
                           mapRow * size.height, i.dst, row, row * size.height, size, method);                       \
  }),                                                                                                                \
  bench::add<T>("volume remap " name " " #type ", image", 1, [](const bench::Images<T>& i) {                         \
    const auto [w, h] = bench::size;                                                                                 \
    const Maps& m = imageMaps();                                                                                     \
    vekiRemap_##type##_C1R(i.src1, bench::size, i.stride, {0, 0, w, h}, m.x.data(), w * 4, m.y.data(), w * 4, i.dst, \
                           i.stride, bench::size, method);                                                           \
  }),                                                                                                                \
  bench::add<T>("volume warp " name " " #type, 1, [](const bench::Images<T>& i) {                                    \
    const int32_t row = size.width * sizeof(T);                                                                      \
    vekrWarpAffine_##type##_C1V(i.src1, size, row, row * size.height, whole, i.dst, row, row * size.height, whole,   \
                                turn, method, nullptr);                                                              \
  }),                                                                                                                \
  bench::add<T>("volume warp " name " " #type ", image", 1, [](const bench::Images<T>& i) {                          \
    const VekImageRect all = {0, 0, bench::size.width, bench::size.height};                                          \
    static const auto work = std::make_unique<uint8_t[]>(1 << 22);                                                   \
    vekiWarpBilinear_##type##_C1R(i.src1, bench::size, i.stride, all, i.dst, i.stride, all, planeTurn, method,       \
                                  work.get());                                                                       \
  })

// The sources have half the width and height, and are as deep. The image has the volume's rows, one below the other.
struct ImageResize {
  // src is worked out from dst, so dst has to come first. 135 * 120 rows make dst 128 x 16200 and
  // src 64 x 8100.
  static constexpr VekImageSize dst = {size.width, size.height * size.depth}, src = {dst.width / 2, dst.height / 2};
  std::vector<uint8_t> specMemory, work;
  VekResizeSpec* spec() { return reinterpret_cast<VekResizeSpec*>(specMemory.data()); }

  template <class Init>
  ImageResize(VekInterpolationMethod method, Init init) : work(1 << 22) {
    int32_t specSize, initSize;
    vekiResizeGetSize_8u(src, dst, method, 0, &specSize, &initSize);
    specMemory.resize(specSize);
    // Needed by init alone, so it goes at the end of the constructor, while work stays for every
    // resize.
    std::vector<uint8_t> buffer(initSize);
    init(spec(), buffer.data());
  }
};

// init and resize are pieces of code, not functions: they are pasted into the lambdas and use the
// names declared there, such as spec, buffer, from, to and r. The volume's half has 68 rows
// because half of 135 is rounded up; the factors 2, 2, 1 leave the depth alone.
#define RESIZED(type, T, name, method, imageMethod, init, resize)                                                 \
  bench::add<T>("volume resize " name " " #type, 1, [](const bench::Images<T>& i) {                               \
    constexpr VekVolumeSize half = {64, 68, 120};                                                                 \
    const int32_t from = half.width * sizeof(T), to = size.width * sizeof(T);                                     \
    static const auto work = std::make_unique<uint8_t[]>(1 << 22);                                                \
    vekrResize_##type##_C1V(i.src1, half, from, from * half.height, {0, 0, 0, 64, 68, 120}, i.dst, to,            \
                            to * size.height, whole, 2, 2, 1, 0, 0, 0, method, work.get());                       \
  }),                                                                                                             \
  bench::add<T>("volume resize " name " " #type ", image", 1, [](const bench::Images<T>& i) {                     \
    constexpr VekImageSize src = ImageResize::src, dst = ImageResize::dst;                                        \
    constexpr int32_t from = src.width * sizeof(T), to = dst.width * sizeof(T);                                   \
    static ImageResize r(imageMethod, [](VekResizeSpec* spec, [[maybe_unused]] uint8_t* buffer) { init; });       \
    resize;                                                                                                       \
  })
// Only the cubic init uses buffer, hence the maybe_unused for the other two.
#define RESIZES(type, T)                                                                                          \
  RESIZED(type, T, "nearest", vekInterpNearest, vekInterpNearest, vekiResizeNearestInit_##type(src, dst, spec),   \
          vekiResizeNearest_##type##_C1R(i.src1, from, i.dst, to, {0, 0}, dst, r.spec(), r.work.data())),         \
  RESIZED(type, T, "linear", vekInterpLinear, vekInterpLinear, vekiResizeLinearInit_##type(src, dst, spec),       \
          vekiResizeLinear_##type##_C1R(i.src1, from, i.dst, to, {0, 0}, dst, vekBorderReplicate, nullptr,        \
                                        r.spec(), r.work.data())),                                                \
  RESIZED(type, T, "cubic", vekInterpCubicLagrange, vekInterpCubic,                                               \
          vekiResizeCubicInit_##type(src, dst, 0, 0.5f, spec, buffer),                                            \
          vekiResizeCubic_##type##_C1R(i.src1, from, i.dst, to, {0, 0}, dst, vekBorderReplicate, nullptr,         \
                                       r.spec(), r.work.data()))

#define SAMPLES(type, T)                                                                                          \
  SAMPLED(type, T, "nearest", vekInterpNearest), SAMPLED(type, T, "linear", vekInterpLinear),                     \
      SAMPLED(type, T, "cubic", vekInterpCubicLagrange)

// The image's kernel is a square of about as many coefficients.
bool filter(const std::string& name, int side, int32_t divisor, int imageSide, int16_t coefficient = 3) {
  // && joins the two: the image's benchmark is added only after add returned true for the
  // volume's.
  return bench::add<int16_t>(name, 1, [=](const bench::Images<int16_t>& i) {
    // The lambda's code exists once, so this static is shared by all the volume filters, whatever
    // their side, and 1 MiB must do for the largest.
    static const auto work = std::make_unique<uint8_t[]>(1 << 20);
    // The coefficients add up to the divisor, which keeps the mean level: 27 * 3 = 81 for side 3,
    // 64 * 3 = 192 for side 4.
    const std::vector<int32_t> kernel(side * side * side, coefficient);
    // Only places whose whole window lies in the volume: side 3 leaves 126 x 133 x 118.
    const VekVolumeSize inner = {size.width - side + 1, size.height - side + 1, size.depth - side + 1};
    const int32_t row = size.width * 2, last = side - 1;
    vekrFilter_16s_C1V(i.src1, row, row * size.height, i.dst, row, row * size.height, inner, kernel.data(),
                       {side, side, side}, {last, last, last}, divisor, work.get());
  }) && bench::add<int16_t>(name + ", image", 1, [=](const bench::Images<int16_t>& i) {
    const VekImageSize kernelSize = {imageSide, imageSide};
    const std::vector<int16_t> kernel(imageSide * imageSide, coefficient);
    // Sizes, spec and work are made afresh in each run, unlike the static work above, so they are
    // part of the image's time.
    int32_t specSize, workSize;
    vekiFilterBorderGetSize(kernelSize, bench::size, vekElement16s, vekElement16s, 1, &specSize, &workSize);
    std::vector<uint8_t> specMemory(specSize), work(workSize);
    auto* const spec = reinterpret_cast<VekFilterBorderSpec*>(specMemory.data());
    vekiFilterBorderInit_16s(kernel.data(), kernelSize, divisor, vekElement16s, 1, vekRoundNearestEven, spec);
    const int16_t value = 0;
    vekiFilterBorder_16s_C1R(i.src1, i.stride, i.dst, i.stride, bench::size, vekBorderReplicate, &value, spec,
                             work.data());
  });
}

// The list is evaluated from left to right and adds 36 benchmarks for sampling, 18 for resizing
// and 10 for filters. In the last filter the sum can reach 32767 * 98250, about 3.2 billion, which
// no longer fits a signed 32-bit integer; with 3 as the coefficient, 32767 * 375 does easily.
const bool registered[] = {
    SAMPLES(8u, uint8_t), SAMPLES(16u, uint16_t), SAMPLES(32f, float),
    RESIZES(8u, uint8_t), RESIZES(16u, uint16_t), RESIZES(32f, float),
    filter("volume filter 3 16s", 3, 81, 5), filter("volume filter 5 16s", 5, 375, 11),
    filter("volume filter 4 16s", 4, 192, 8),       filter("volume filter 5 16s, large sums", 5, 98250, 11, 786),
};

}  // namespace
