/*
 * Compares two ways to one transform: the rows of a random picture go through Passes and through
 * Squares, forward and inverse, and the error between them, relative to the whole picture, must
 * stay within 2^-22. The rows that Squares made are then the reference for its columns and its
 * lanes, which have to equal them exactly. Both objects need their tables filled before the first
 * transform.
 */
#include "transform/squares.h"

#include "kit/picture.h"

namespace vek {
namespace {

// Exactly as much as is asked for, between guard pages.
class Floats {
 public:
  explicit Floats(size_t count) : memory_(count * sizeof(float), sizeof(float)) {}
  operator float*() const { return memory_.as<float>(); }

 private:
  kit::CallerMemory memory_;
};

// Short ones do as well as those that the library takes.
TEST(Squares, AreTheTransformOfPasses) {
  for (const int32_t length : {1024, 2048}) {
    // The objects without tables exist only to tell how much memory the real ones need.
    const Floats passesTables(Passes(length, nullptr).tableSize()), tables(Squares(length, nullptr).tableSize());
    const Passes passes(length, passesTables);
    const Squares squares(length, tables);
    passes.fill(passesTables);
    squares.fill(tables);
    const kit::Shape shape = {length, 8, 3, kit::GuardedMemory::endsAtGuard};
    const auto rows = kit::Picture<float>::random(shape, 2, 1);
    const Image<const float> src = {rows.data(), rows.stride()};

    for (const bool inverse : {false, true}) {
      kit::Picture<float> expected(shape, 2), dst(shape, 2);
      const auto transform = [&](const auto& way, const kit::Picture<float>& to) {
        const Floats memory(way.rowMemorySize(1));
        for (int y = 0; y < 8; ++y) {
          const Image<float> row = Image<float>{to.data(), to.stride()}.from(0, y);
          if (inverse) way.template transformRows<true>(src.from(0, y), row, 1, 0.5f, memory);
          else way.template transformRows<false>(src.from(0, y), row, 1, 0.5f, memory);
        }
      };
      transform(passes, expected);
      transform(squares, dst);
      double error = 0, total = 0;
      expected.forEach([&](int x, int y, int c, float& value) {
        error += std::pow(dst(x, y, c) - value, 2);
        total += std::pow(value, 2);
      });
      EXPECT_LE(std::sqrt(error / total), 0x1p-22) << length;

      // Columns, four or eight of them, have the results of rows.
      for (const int groups : {1, 2}) {
        // Element i of column k is a pair of floats, and the columns lie side by side: with two
        // groups, at(1, 3) is 2 * (8 + 3) = 22 floats in.
        const Floats columns(8 * groups * length), memory(squares.memorySize(4 * groups));
        const auto at = [&](int32_t i, int k) { return columns + 2 * (size_t)(i * 4 * groups + k); };
        for (int32_t i = 0; i < length; ++i)
          for (int k = 0; k < 4 * groups; ++k) for (int c = 0; c < 2; ++c) at(i, k)[c] = rows(i, k, c);
        // Steps count bytes: a row of 4 * groups pairs of floats takes 32 * groups. The second
        // group begins four pairs, or 8 floats, after the first. Input and output are the same
        // memory, so this also tests work in place.
        const ptrdiff_t step = 32 * groups;
        const FourColumns<const float> in[] = {{columns, step}, {columns + 8, step}};
        const FourColumns<float> out[] = {{columns, step}, {columns + 8, step}};
        if (inverse) squares.transformColumns<true>(in, out, groups, 0.5f, memory);
        else squares.transformColumns<false>(in, out, groups, 0.5f, memory);
        for (int32_t i = 0; i < length; ++i)
          for (int k = 0; k < 4 * groups; ++k)
            for (int c = 0; c < 2; ++c) ASSERT_EQ(at(i, k)[c], dst(i, k, c)) << length << " " << i << " " << k;
      }
      if (inverse) continue;

      // So do sequences in lanes.
      const Floats one(squares.memorySize(1)), four(squares.memorySize(4));
      // Lanes interleave float by float: component 1 of element 2 in lane 2 is i = 5, k = 2, at
      // four[22]. These calls take no scale, hence the factor 0.5f in the comparisons.
      for (int32_t i = 0; i < 2 * length; ++i) {
        one[i] = rows(i / 2, 0, i % 2);
        for (int k = 0; k < 4; ++k) four[4 * i + k] = rows(i / 2, k, i % 2);
      }
      squares.transform<1>(one);
      squares.transform<4>(four);
      for (int32_t i = 0; i < 2 * length; ++i) {
        ASSERT_EQ(one[i] * 0.5f, dst(i / 2, 0, i % 2)) << length << " " << i;
        for (int k = 0; k < 4; ++k) ASSERT_EQ(four[4 * i + k] * 0.5f, dst(i / 2, k, i % 2)) << length << " " << i;
      }
    }
  }
}

}  // namespace
}  // namespace vek
