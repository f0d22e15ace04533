// One-dimensional transforms of complex values of any length: by passes, for long powers of two as squares or, where it
// has a large prime factor, as a convolution with a chirp.
#pragma once

#include <variant>

#include "transform/block_sizes.h"
#include "transform/chirp.h"
#include "transform/squares.h"

namespace vek {

// What the functions do is told in passes.h.
class Plan {
  // std::visit calls f with whichever type way_ holds, so each lambda below is compiled for
  // Passes, Chirp and Squares alike. All three must therefore offer the methods used here, with
  // the same return types, and so must any type added to Way.
  template <class F>
  auto visit(const F& f) const { return std::visit(f, way_); }

 public:
  Plan(int32_t length, const float* tables) : way_(wayFor(length, tables)) {}

  bool isConvolution() const { return std::holds_alternative<Chirp>(way_); }
  int32_t length() const { return visit([](const auto& way) { return way.length(); }); }
  size_t tableSize() const { return visit([](const auto& way) { return way.tableSize(); }); }
  void fill(float* tables) const { visit([=](const auto& way) { way.fill(tables); }); }
  size_t memorySize(int count) const { return visit([=](const auto& way) { return way.memorySize(count); }); }
  size_t rowMemorySize(int count) const { return visit([=](const auto& way) { return way.rowMemorySize(count); }); }
  bool takesImages() const { return visit([](const auto& way) { return way.takesImages(); }); }

  // The word template before the call is needed because the type of way depends on the lambda's
  // parameter; without it the < would be read as a comparison.
  template <int N>
  void transform(float* data) const { visit([=](const auto& way) { way.template transform<N>(data); }); }
  template <bool inverse>
  void transformColumns(const FourColumns<const float>* in, const FourColumns<float>* out, int count, float factor,
                        float* memory) const {
    visit([=](const auto& way) { way.template transformColumns<inverse>(in, out, count, factor, memory); });
  }
  template <bool inverse>
  void transformRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const {
    visit([=](const auto& way) { way.template transformRows<inverse>(in, out, count, factor, memory); });
  }

  // Only Passes supplies its own Places. For the other two ways get_if gives null, and the places
  // are built from the length alone.
  Places places() const {
    const Passes* const passes = std::get_if<Passes>(&way_);
    return passes ? Places(*passes) : Places(length());
  }

 private:
  using Way = std::variant<Passes, Chirp, Squares>;
  // The order decides: a length that Squares takes never reaches the smoothness test, and Chirp is
  // the fallback for whatever is left. The choice depends on the length alone; tables is merely
  // handed on.
  static Way wayFor(int32_t length, const float* tables) {
    if (Squares::take(length)) return Squares(length, tables);
    if (isSmooth(length)) return Passes(length, tables);
    return Chirp(length, tables);
  }
  Way way_;
};

}  // namespace vek
