// Which pixels a quadrangle covers, and how its edge is blended.
#include "warp/geometry.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "warp/smooth_edge.h"

namespace {

using namespace vek;

constexpr VekImageSize size = {10, 10};

struct Covered {
  Span rows, columns[size.height] = {};

  explicit Covered(const Quad& quad) { rows = coveredRows(quad, boxOf(size), columns); }
};

void expectCovered(const Quad& quad, int first, std::vector<std::pair<int, int>> spans) {
  const Covered covered(quad);
  ASSERT_EQ(covered.rows.size(), (int)spans.size());
  if (spans.empty()) return;
  EXPECT_EQ(covered.rows.first, first);
  for (size_t i = 0; i < spans.size(); ++i) {
    EXPECT_EQ(covered.columns[i].first, spans[i].first) << "row " << first + i;
    EXPECT_EQ(covered.columns[i].end, spans[i].second + 1) << "row " << first + i;
  }
}

TEST(WarpGeometry, FindsTheCoveredPixels) {
  const std::vector<std::pair<int, int>> square(3, {2, 6});
  expectCovered({{{2, 3}, {6, 3}, {6, 5}, {2, 5}}}, 3, square);
  expectCovered({{{2, 5}, {6, 5}, {6, 3}, {2, 3}}}, 3, square);
  expectCovered({{{1.9, 2.9}, {6.9, 2.9}, {6.9, 5.9}, {1.9, 5.9}}}, 3, square);
  // Pixels that lie beyond by no more than a rounding are covered, also where a side only touches the image.
  constexpr double hair = 5e-10, more = 2e-9;
  expectCovered({{{2 + hair, 3 + hair}, {6 - hair, 3 + hair}, {6 - hair, 5 - hair}, {2 + hair, 5 - hair}}}, 3, square);
  expectCovered({{{2 + more, 3 + more}, {6 - more, 3 + more}, {6 - more, 5 - more}, {2 + more, 5 - more}}}, 4,
                {{3, 5}});
  expectCovered({{{9 + hair, 9 + hair}, {12, 9 + hair}, {12, 12}, {9 + hair, 12}}}, 9, {{9, 9}});
  expectCovered({{{-8, -8}, {4, -4 - hair}, {-4, 4 - hair}, {-9, -2}}}, 0, {{0, 0}});
  expectCovered({{{2, 3.2}, {6, 3.2}, {6, 3.8}, {2, 3.8}}}, 0, {});
  expectCovered({{{4, 1}, {7, 4}, {4, 7}, {1, 4}}}, 1, {{4, 4}, {3, 5}, {2, 6}, {1, 7}, {2, 6}, {3, 5}, {4, 4}});
  // Cut by all sides of the image.
  expectCovered({{{4.5, -2.5}, {11.5, 4.5}, {4.5, 11.5}, {-2.5, 4.5}}}, 0,
                {{2, 7}, {1, 8}, {0, 9}, {0, 9}, {0, 9}, {0, 9}, {0, 9}, {0, 9}, {1, 8}, {2, 7}});
  expectCovered({{{12, 3}, {16, 3}, {16, 5}, {12, 5}}}, 0, {});
  expectCovered({{{9, 9}, {12, 9}, {12, 12}, {9, 12}}}, 9, {{9, 9}});  // a corner alone
  expectCovered({{{2, 3}, {INFINITY, 3}, {6, 5}, {2, 5}}}, 0, {});
  // A side that is almost level is level.
  expectCovered({{{4, 0}, {8, 1e-308}, {8, 2}, {2, 2}}}, 0, {{4, 8}, {3, 8}, {2, 8}});
  expectCovered({{{4, 0}, {6, 1e-10}, {8, 0}, {5, -1e-10}}}, 0, {{4, 8}});
  // A corner so far away that rounding puts the cut sides on the image's other side: no column, but none beside it.
  std::vector<std::pair<int, int>> none(10, {0, -1});
  none[0] = {0, 2};
  expectCovered({{{2, 0}, {0, 0}, {0, 4e18}, {0x1.80d43de9cc604p+771, 4e18}}}, 0, none);
}

// Steep edges are blended along rows, all others along columns.
TEST(WarpGeometry, BlendsAcrossEdges) {
  const auto count = [](const Quad& quad, bool isAlongRows) {
    int pairs = 0;
    const WarpedTile tile = {{nullptr, 0}, {0, 0, size.width, size.height}, vekElement8u, 1};
    smoothEdge(tile, quad, [&](Pixel2 picture, Pixel2 background) {
      EXPECT_EQ(picture.y == background.y, isAlongRows) << picture.x << ", " << picture.y;
      EXPECT_EQ(picture.x == background.x, !isAlongRows);
      ++pairs;
      return false;
    });
    return pairs;
  };
  EXPECT_EQ(count({{{4.5, 1}, {8, 4.5}, {4.5, 8}, {1, 4.5}}}, false), 16);
  EXPECT_EQ(count({{{4.5, 4.5}, {-10, 8}, {-20, 4.5}, {-10, 1}}}, false), 10);  // of which a triangle is seen
  EXPECT_EQ(count({{{4.5, 0}, {6, 4.5}, {4.5, 9}, {3, 4.5}}}, true), 20);
}

template <class T>
T blended(VekElementType type, T changed, T other, double changedShare) {
  T result = {};
  for (const int channels : {1, 3, 4}) {
    T pixels[2][8] = {}, *const last = pixels[1] + channels;
    std::fill_n(pixels[0], channels, other);
    std::fill_n(last, channels, changed);
    const WarpedTile tile = {{reinterpret_cast<uint8_t*>(pixels), sizeof(pixels[0])}, {5, 7, 2, 2}, type, channels};
    blendPixel(tile, {6, 8}, {5, 7}, changedShare, 1 - changedShare);
    if (channels == 1) result = *last;
    for (int i = 0; i < 8; ++i) {
      EXPECT_EQ(pixels[0][i], i < channels ? other : 0);
      EXPECT_EQ(pixels[1][i], i >= channels && i < 2 * channels ? result : 0);
    }
  }
  return result;
}

TEST(WarpGeometry, BlendsPixelsOfEveryType) {
  EXPECT_EQ(blended<uint8_t>(vekElement8u, 200, 100, 0.25), 125);
  EXPECT_EQ(blended<uint16_t>(vekElement16u, 60000, 50001, 0.5), 55001);
  EXPECT_EQ(blended<int16_t>(vekElement16s, -3, -4, 0.5), -4);
  EXPECT_EQ(blended<float>(vekElement32f, 1, 2, 0.25), 1.75f);
  EXPECT_EQ(blended<double>(vekElement64f, 1, 2, 0.25), 1.75);
}

}  // namespace
