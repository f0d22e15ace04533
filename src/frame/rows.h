// Row drivers: they take an operation written once, on Lanes, and run it over the rows of an image.
//
//   struct Sum { auto operator()(auto a, auto b) const { return addSaturated(a, b); } };
//   mapImage<C3>(Sum{}, roi, dst, src1, src2);
//   mapImage<AC4>(Sum{}, roi, dst, src, perChannel<AC4>(value));
//
// Sources and destination may have different element types; the operation gets as many lanes of each. Nothing outside
// the rows is read or written, in-place calls are right, and no result depends on address, width or position.
#pragma once

#include <algorithm>
#include <iterator>
#include <utility>

#include "frame/image.h"
#include "frame/lanes.h"
#include "frame/memory.h"
#include "frame/side_by_side.h"

namespace vek {

// --- Sources --------------------------------------------------------------------------------------------------
// A row has
//   at<N>(i)        N elements from element i on
//   block<N>(i, b)  the same, where i is a multiple of 3 * N plus b * N; rows that do not repeat every three blocks get
//                   any multiple of N
//   held<N>()       the same for a loop over blocks: constants are in registers, as far as these reach
//   from(i)         the row from element i on
//   first<N>(n)     a copy of the first n < N elements that can be read as N; those beyond repeat the first, or the
//                   first pixel of so many channels
//   repeated<N>(n)  the same, but all n repeat; quicker, but a call, which loops do without to keep more in registers
// and an image, or what stands for one,
//   row(y)          row y
//   startsAt(p)     whether p is its first pixel
//   leadsInto(d, length, n)  whether n rows of d build on results above them: buildsOnResults()
//   gapless(n)      whether row y + 1 starts where the n elements of row y end
//   rows()          its rows for SideBySide
//   copied(rows)    a row that begins with their copies

template <class T>
struct RowSource {
  const T* data;

  template <int N>
  VEK_INLINE auto at(size_t i) const { return load<N>(data + i); }
  template <int N>
  VEK_INLINE auto block(size_t i, int) const { return load<N>(data + i); }
  template <int N>
  VEK_INLINE RowSource held() const { return *this; }
  RowSource from(size_t i) const { return {data + i}; }

  template <int N>
  struct Padded {
    alignas(16) T elements[N];
    operator RowSource() const { return {elements}; }
  };
  template <int N, int Channels = 1>
  Padded<N> first(size_t n) const {
    Padded<N> copy;
    std::memcpy((void*)copy.elements, (const void*)data, n * sizeof(T));
    for (size_t i = n; i < N; ++i) copy.elements[i] = copy.elements[i % Channels];
    return copy;
  }
  template <int N>
  Padded<N> repeated(size_t n) const {
    Padded<N> copy;
    repeatBytes(data, n * sizeof(T), copy.elements, N * sizeof(T));
    return copy;
  }
};

// One value per channel, over and over. Blocks of one and four channels all begin with the first: their period is 1.
template <class T, int Period>
struct ConstantsRow {
  const T* values;

  template <int N>
  VEK_INLINE auto at(size_t i) const { return load<N>(values + i % Period); }
  template <int N>
  VEK_INLINE auto block(size_t, int b) const { return load<N>(values + b * N % Period); }

  template <int N>
  struct Held {
    ConstantsRow row;
    decltype(load<N>(values)) blocks[Period];
    template <int>
    VEK_INLINE auto at(size_t i) const { return row.template at<N>(i); }
    template <int>
    VEK_INLINE auto block(size_t, int b) const { return blocks[b % Period]; }
  };
  template <int N>
  VEK_INLINE Held<N> held() const {
    if constexpr (Period == 1) return {*this, {block<N>(0, 0)}};
    else return {*this, {block<N>(0, 0), block<N>(0, 1), block<N>(0, 2)}};
  }

  ConstantsRow from(size_t) const { return *this; }
  template <int N>
  ConstantsRow first(size_t) const { return *this; }
  template <int N>
  ConstantsRow repeated(size_t) const { return *this; }
};

template <class T, int Period>
struct Constants {
  using Element = T;
  alignas(16) T values[Period == 3 ? 20 : 16];

  ConstantsRow<T, Period> row(ptrdiff_t) const { return {values}; }
  bool startsAt(const void*) const { return false; }
  bool leadsInto(Image<const void>, size_t, int32_t) const { return false; }
  bool gapless(size_t) const { return true; }
  SideBySide::Source rows() const { return {}; }
  ConstantsRow<T, Period> copied(const SideBySide::Source&) const { return row(0); }
};

// The constants of an operation's channels; alpha, where it is left alone, gets `alpha`.
template <class Layout, class T>
auto perChannel(const T* value, std::type_identity_t<T> alpha = {}) {
  Constants<T, Layout::channels == 3 ? 3 : 1> constants;
  T pixel[4] = {};
  std::memcpy((void*)pixel, (const void*)value, Layout::colours * sizeof(T));
  if (!writesAll<Layout>) pixel[3] = alpha;
  for (size_t i = 0; i < std::size(constants.values); ++i) constants.values[i] = pixel[i % Layout::channels];
  return constants;
}

template <class T>
struct ImageSource {
  using Element = T;
  Image<const T> image;
  RowSource<T> row(ptrdiff_t y) const { return {image.row(y)}; }
  bool startsAt(const void* p) const { return image.data == p; }
  template <class D>
  bool leadsInto(Image<D> dst, size_t length, int32_t rowCount) const {
    return buildsOnResults(image, length * sizeof(T), dst, length * sizeof(D), rowCount);
  }
  bool gapless(size_t length) const { return image.stride == (ptrdiff_t)(length * sizeof(T)); }
  SideBySide::Source rows() const { return {image.data, image.stride, sizeof(T)}; }
  RowSource<T> copied(const SideBySide::Source& rows) const { return {static_cast<const T*>(rows.copies)}; }
};
template <class T>
ImageSource<T> asSource(Image<T> image) { return {image}; }
template <class T>
ImageSource<T> asSource(Image<const T> image) { return {image}; }
template <class T, int Period>
Constants<T, Period> asSource(const Constants<T, Period>& source) { return source; }

// --- Stores ---------------------------------------------------------------------------------------------------

// Stores whole pixels of four channels but for their last channel, which is not touched.
template <class T, int N>
VEK_INLINE void storeColours(T* to, const Lanes<T, N>& a) {
  if constexpr (N * sizeof(T) > 16) {
    storeColours(to, a.lo);
    storeColours(to + N / 2, a.hi);
  } else {
    // One write for whole pixels: alpha goes back as it was read.
    const auto old = (__m128i)load<N>(to).v, x = (__m128i)a.v;
    __m128i pixels;
    if constexpr (sizeof(T) == 1) pixels = _mm_blendv_epi8(x, old, _mm_set1_epi32((int)0xFF000000));
    else pixels = _mm_blend_epi16(x, old, sizeof(T) == 2 ? 0x88 : 0xC0);
    store(to, Lanes<T, N>{(Vector<T>)pixels});
  }
}

// The layout of rows that go straight past the caches.
struct Streamed : C1 {};

template <class Layout, class T, int N>
VEK_INLINE void storePixels(T* to, const Lanes<T, N>& a) {
  if constexpr (std::is_same_v<Layout, Streamed>) stream(to, a);
  else if constexpr (!writesAll<Layout>) storeColours(to, a);
  else store(to, a);
}

// The operation that copies its source.
struct Unchanged {
  VEK_INLINE auto operator()(const auto& x) const { return x; }
};
// And the one that makes floats of it.
struct ToFloat {
  VEK_INLINE auto operator()(const auto& x) const { return toFloat(x); }
};

// --- Drivers --------------------------------------------------------------------------------------------------

template <class S>
inline constexpr bool repeatsEveryThree = false;
template <class T>
inline constexpr bool repeatsEveryThree<ConstantsRow<T, 3>> = true;
template <class S>
inline constexpr bool isOfImage = requires(S row) { row.data; };

// Where every channel is worked on, a row is elements: one instance serves all layouts.
template <class Layout>
using RowLayout = std::conditional_t<writesAll<Layout>, C1, Layout>;

// Loops take two blocks at a time: those of a few instructions take up to half as long again where they lie badly in
// memory. An operation that has no registers left for this says needsAllRegisters.
template <class Op>
inline constexpr bool goesByTwos = !requires { Op::needsAllRegisters; };
// Single pixels with an alpha take a few instructions more, and four at a time. So do floats of a single image: large
// ones take half as long again by less than a cache line.
template <class Layout, int N, class Op, class... S>
inline constexpr int blocksAtOnce = (... || repeatsEveryThree<S>) ? 3
                                    : !goesByTwos<Op>             ? 1
                                    : N > 4 || (writesAll<Layout> && (0 + ... + isOfImage<S>) > 1) ? 2 : 4;

// Floats of pixels whose alpha is not to be touched. It may be anything: as 1 it raises no exception.
template <class T, int N>
VEK_INLINE Lanes<T, N> withoutAlpha(const Lanes<T, N>& x) {
  if constexpr (!std::is_same_v<T, float>) return x;
  else return eachRegister<T>([](auto v) { return _mm_blend_ps((__m128)v, _mm_set1_ps(1), 0b1000); }, x);
}

// To put it there takes time. Operations that get an alpha only where exceptions are hidden say takesAnyAlpha.
template <class Layout, class Op>
using SourceLayout = std::conditional_t<requires { Op::takesAnyAlpha; }, C1, Layout>;

// A row of such pixels, as operations get it.
template <class Row>
struct ColoursRow {
  Row row;

  template <int N>
  VEK_INLINE auto at(size_t i) const { return withoutAlpha(row.template at<N>(i)); }
  template <int N>
  VEK_INLINE auto block(size_t i, int b) const { return withoutAlpha(row.template block<N>(i, b)); }
};
template <class Layout, class Row>
VEK_INLINE auto coloursOf(const Row& row) {
  if constexpr (writesAll<Layout>) return row;
  else return ColoursRow<Row>{row};
}

// dst[i] = op(sources[i]...) for n >= N elements. The last block is computed from its inputs before anything is stored,
// so it may overlap the one before it; this is right in place too.
template <class Layout, int N, int together, class D>
VEK_INLINE void mapBlocks(auto& op, D* dst, size_t n, const auto&... source) {
  const size_t end = n - N;
  const auto last = op(source.template at<N>(end)...);
  size_t i = 0;
  if constexpr (together > 1)
    for (; i + (together - 1) * N < end; i += together * N)
      VEK_UNROLL
      for (int k = 0; k < together; ++k)
        storePixels<Layout>(dst + i + k * N, op(source.template block<N>(i + k * N, k)...));
  for (; i < end; i += N) {
    if constexpr (together == 3) storePixels<Layout>(dst + i, op(source.template at<N>(i)...));
    else storePixels<Layout>(dst + i, op(source.template block<N>(i, 0)...));
  }
  storePixels<Layout>(dst + end, last);
}

// Calls no function: the compiler would keep less in registers.
template <class Layout, int N, class Op, class D, class... S>
[[gnu::flatten, gnu::noinline]] void mapLongRow(void* op, D* dst, size_t n, S... source) {
  Op run = *static_cast<Op*>(op);  // a local one, so that its state stays in registers
  mapBlocks<Layout, N, blocksAtOnce<Layout, N, Op, S...>>(
      run, dst, n, coloursOf<SourceLayout<Layout, Op>>(source.template held<N>())...);
  // A closure has no state to hand back.
  if constexpr (std::is_copy_assignable_v<Op>) *static_cast<Op*>(op) = run;
}

// An operation on rows, its type hidden: all that surrounds it is there once for all operations on the same kinds of
// rows, and tables can hold operations.
template <int N, class D, class... S>
struct RowWork {
  void (*onLongRow)(void* op, D* dst, size_t n, S... source);  // of N elements or more
  void* op;
  bool writesAll;  // also the last of four channels
  decltype(onLongRow) onStreamedRow = nullptr;  // straight past the caches; only for some, and see hasWholeRegisters()

  void onRow(D* dst, size_t n, S... source) const {
    if (n >= N) onLongRow(op, dst, n, source...);
    else onShortRow(dst, n, source...);
  }

  // `rowCount` rows of `rowLength` elements.
  template <class... Sources>
  [[gnu::noinline]] void onImage(size_t rowLength, int32_t rowCount, Image<D> dst, const Sources&... source) const {
    const bool gapless = asSource(dst).gapless(rowLength) && (... && source.gapless(rowLength));
    const bool mayJoin =
        rowCount > 1 && (gapless || rowLength < N) && !(... || source.leadsInto(dst, rowLength, rowCount));
    const auto [length, rows] = JoinedRows(rowLength, rowCount, gapless && mayJoin);
    static_assert(N <= 16 && SideBySide::hasRoomFor<D, typename Sources::Element...>);
    if (length < N && rows > 1 && mayJoin) {
      SideBySide::Source copies[] = {source.rows()...};
      SideBySide together(length, rows, copies, dst, writesAll, N);
      while (together.next())
        [&]<size_t... j>(std::index_sequence<j...>) {
          onLongRow(op, (D*)together.results(), together.length(), source.copied(copies[j])...);
        }(std::index_sequence_for<S...>());
      return;
    }
    const size_t count = rows * length, written = count * sizeof(D);
    bool straight = false, past = false;
    if (written >= leastStreamed &&  // what is read again stays in the caches
        !(... || (source.startsAt(dst.data) || source.leadsInto(dst, rowLength, rowCount)))) {
      straight = onStreamedRow != nullptr && hasWholeRegisters(dst, length * sizeof(D)) &&
                 streamsQuickResults(written, count * (0 + ... + source.rows().elementSize));
      past = writesAll && streams(written);
    }
    for (ptrdiff_t y = 0; y < rows; ++y) {
      if (straight) onStreamedRow(op, dst.row(y), length, source.row(y)...);
      else if (past) streamRow(dst.row(y), length, source.row(y)...);
      else onRow(dst.row(y), length, source.row(y)...);
    }
    if (straight || past) _mm_sfence();
  }

 private:
  [[gnu::noinline]] void onShortRow(D* dst, size_t n, S... source) const {
    alignas(16) D result[N];
    onLongRow(op, result, N, S(source.template repeated<N>(n))...);
    if (writesAll) copyBytes(result, dst, n * sizeof(D));
    else for (size_t i = 0; i < n; i += 4) std::memcpy((void*)(dst + i), result + i, 3 * sizeof(D));
  }

  // Past the caches, by way of a piece that stays in the first.
  void streamRow(D* dst, size_t n, S... source) const {
    constexpr size_t piece = 768;  // whole pixels, also of three channels
    alignas(16) D result[piece];
    for (size_t i = 0; i < n; i += piece) {
      const size_t count = std::min(piece, n - i);
      onRow(result, count, source.from(i)...);
      streamBytes(result, dst + i, count * sizeof(D));
    }
  }
};

template <class Layout, int N, class D, class... S, class Op>
RowWork<N, D, S...> workOf(Op& op) {
  return {mapLongRow<RowLayout<Layout>, N, Op, D, S...>, (void*)&op, writesAll<Layout>};
}

// dst[i] = op(sources[i]...) for n elements.
template <class Layout, int N, class Op, class D, class... S>
void mapRow(Op&& op, D* dst, size_t n, S... source) {
  workOf<Layout, N, D, S...>(op).onRow(dst, n, source...);
}

// The same with an array of sources, and more behind them.
template <class Layout, int N, size_t count, class Op, class D, class S, class... More>
void mapRowFrom(Op&& op, D* dst, size_t n, const S (&sources)[count], More... more) {
  [&]<size_t... j>(std::index_sequence<j...>) {
    mapRow<Layout, N>(op, dst, n, sources[j]..., more...);
  }(std::make_index_sequence<count>());
}

// After so many blocks of a row, the first channel is the first lane again.
template <int Channels>
inline constexpr int phasesOf = Channels == 3 ? 3 : 1;

// Operations on rows of whole pixels that may see some of these again say so: they only get whole blocks, which overlap
// at the end. Those of one or four channels take at least two registers at a time.
template <class Op>
concept MayRepeat = Op::mayRepeat;

// For operations that read but write no image: op(phase, valid, lanes...) for each block of the row, N elements from
// the sources, the last ones fewer; `valid` tells how many lanes count. Rows of three channels go in blocks of phase 0,
// 1, 2 over and over: lane j belongs to channel (phase() * N + j) % 3. `phase` is an integral constant. Where fewer
// colours than channels count, the last channel is alpha, and as floats 1.
template <int N, int Channels, int Colours = Channels, class Op, class... S>
[[gnu::flatten, gnu::noinline]] void scanRow(Op& op, size_t n, S... source) {
  constexpr int phases = phasesOf<Channels>;
  using Layout = std::conditional_t<Colours < Channels, AC4, C1>;
  Op run = op;
  size_t i = 0;
  const auto group = [&]<int... phase>(std::integer_sequence<int, phase...>, auto block) {
    (block(std::integral_constant<int, phase>()), ...);
  };
  const auto whole = [&]() __attribute__((always_inline)) {
    group(std::make_integer_sequence<int, phases>(),
          [&](auto phase) { run(phase, N, coloursOf<Layout>(source).template block<N>(i + phase() * N, phase())...); });
    i += phases * N;
  };
  if constexpr (goesByTwos<Op>) {
#pragma GCC unroll 2
    while (i + phases * N <= n) whole();
  }
  while (i + phases * N <= n) whole();
  if constexpr (MayRepeat<Op>) {
    if (n >= phases * N) {
      if (i < n) i = n - phases * N, whole();
    } else if (phases > 1 || n < N / 2) {
      const auto runOn = [&](const auto&... padded) __attribute__((always_inline)) {
        group(std::make_integer_sequence<int, phases>(), [&](auto phase) {
          if (phase() * N >= (int)n) return;
          run(phase, N, coloursOf<Layout>(S(padded)).template block<N>(phase() * N, phase())...);
        });
      };
      runOn(source.template first<phases * N, Channels>(n)...);
    } else if constexpr (phases == 1) {
      const auto both = []<class T>(const Lanes<T, N / 2>& lo, const Lanes<T, N / 2>& hi)
                            __attribute__((always_inline)) { return Lanes<T, N>{lo, hi}; };
      run(std::integral_constant<int, 0>(), N,
          both(coloursOf<Layout>(source).template at<N / 2>(0),
               coloursOf<Layout>(source).template at<N / 2>(n - N / 2))...);
    }
  } else {
    group(std::make_integer_sequence<int, phases>(), [&](auto phase) {
      if (i >= n) return;
      const int valid = (int)std::min<size_t>(N, n - i);
      if (valid == N) run(phase, N, coloursOf<Layout>(source).template block<N>(i, phase())...);
      else
        run(phase, valid,
            coloursOf<Layout>(S(source.from(i).template first<N>(valid))).template block<N>(0, phase())...);
      i += N;
    });
  }
  if constexpr (std::is_copy_assignable_v<Op>) op = run;
}

// How many of the elements there is room for, in blocks. The product of all the room may be more than `Size` holds.
template <class Size>
constexpr Size fitting(Size elements, Size room, Size block) {
  return elements / block >= room ? room * block : elements;
}

// f(length, row...) for each row of the sources. Where rows may join, those without gaps between them are one long row,
// and many short ones become one in copies.
template <bool mayJoin, class... S>
void forEachRow(size_t rowLength, int32_t rowCount, auto f, const S&... source) {
  if constexpr (!mayJoin) {
    for (ptrdiff_t y = 0; y < rowCount; ++y) f(rowLength, source.row(y)...);
  } else {
    constexpr size_t largest = std::max({sizeof(typename S::Element)...});
    static_assert(SideBySide::hasRoomFor<typename S::Element...>);
    const auto [length, rows] = JoinedRows(rowLength, rowCount, (... && source.gapless(rowLength)));
    const bool areShort = rows > 1 && length * largest <= SideBySide::mostBytes;
    SideBySide::Source copies[] = {source.rows()...};
    SideBySide together(length, rows, copies);
    for (ptrdiff_t y = 0; areShort ? together.next() : y < rows; ++y)
      [&]<size_t... j>(std::index_sequence<j...>) __attribute__((always_inline)) {
        f(areShort ? together.length() : length, (areShort ? source.copied(copies[j]) : source.row(y))...);
      }(std::index_sequence_for<S...>());
  }
}

// scanRow over an image. The operation's lanes have room for Op::room blocks of each phase; op.empty() is called before
// more come, and at the end. Where the order matters, every row goes from its first element to its last.
template <class Layout, int N, bool inOrder = false, class Op, class... S>
void scanImage(Op& op, VekImageSize roi, const S&... source) {
  constexpr size_t blocks = (size_t)N * phasesOf<Layout::channels>;
  size_t room = Op::room;
  const auto scan = [&](size_t length, auto... row) {
    for (size_t i = 0; i < length;) {
      if (room == 0) op.empty(), room = Op::room;
      const size_t count = fitting(length - i, room, blocks);
      scanRow<N, Layout::channels, Layout::colours>(op, count, row.from(i)...);
      room -= (count + blocks - 1) / blocks;
      i += count;
    }
  };
  forEachRow<!inOrder>((size_t)roi.width * Layout::channels, roi.height, scan, asSource(source)...);
  op.empty();
}

// f(channel, value) for each lane of what an operation gathered phase by phase.
template <int Channels, class T, int N>
void forEachLane(const Lanes<T, N> (&gathered)[phasesOf<Channels>], auto f) {
  for (int phase = 0; phase < phasesOf<Channels>; ++phase) {
    T lanes[N];
    store(lanes, gathered[phase]);
    for (int i = 0; i < N; ++i) f((phase * N + i) % Channels, lanes[i]);
  }
}

// The mask of the first `valid` lanes.
template <class T, int N>
Mask<T, N> maskOfFirst(int valid) {
  SignedOf<T> bits[N];
  for (int i = 0; i < N; ++i) bits[i] = (SignedOf<T>)-(i < valid);
  return load<N>(bits);
}

// x in these lanes, 0 in the others.
template <class T, int N>
VEK_INLINE Lanes<T, N> inFirstLanes(int valid, const Lanes<T, N>& x) {
  return valid == N ? x : x & bitsAs<T>(maskOfFirst<T, N>(valid));
}

// For operations that warn: whether a mask was ever set in the lane of a colour. Part of an operation's state, and kept
// in a general register, since those for vectors are few.
template <class Layout, class T>
class SeenInColours {
 public:
  template <int N>
  VEK_INLINE void note(const Mask<T, N>& mask) {
    if constexpr (N * sizeof(T) > 16) note<N / 2>(mask.lo | mask.hi);
    else bytes_ |= _mm_movemask_epi8((__m128i)mask.v);
  }
  explicit operator bool() const {
    for (int byte = 0; byte < 16; ++byte)
      if ((bytes_ >> byte & 1) != 0 && byte / (int)sizeof(T) % Layout::channels < Layout::colours) return true;
    return false;
  }

 private:
  int bytes_ = 0;
};

// Lanes per block: those that fill a register with the smallest element type, and whole pixels of four.
template <class... T>
inline constexpr int lanesFor = std::max<int>(4, 16 / std::min({sizeof(T)...}));

template <class S>
using RowOf = decltype(std::declval<S>().row(0));

// dst = op(sources...) for every pixel of the region, in blocks of N elements. Sources are images of the destination's
// layout and Constants.
template <class Layout, int N, class Op, class D, class... S>
void mapImageInBlocks(Op&& op, VekImageSize roi, Image<D> dst, const S&... source) {
  auto work = workOf<Layout, N, D, RowOf<S>...>(op);
  // Operations without a state take few instructions, and wait for memory.
  using Work = std::remove_reference_t<Op>;
  if constexpr (writesAll<Layout> && std::is_empty_v<Work> && goesByTwos<Work> && N * sizeof(D) >= registerSize)
    work.onStreamedRow = mapLongRow<Streamed, N, Work, D, RowOf<S>...>;
  work.onImage((size_t)roi.width * Layout::channels, roi.height, dst, source...);
}

// The same in blocks that suit the elements.
template <class Layout, class Op, class D, class... S>
void mapImage(Op&& op, VekImageSize roi, Image<D> dst, const S&... source) {
  constexpr int N = lanesFor<D, typename decltype(asSource(source))::Element...>;
  mapImageInBlocks<Layout, N>(op, roi, dst, asSource(source)...);
}

}  // namespace vek
