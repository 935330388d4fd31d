/*
 * Makes the tables of type names at compile time out of the enumerators themselves, so a renamed
 * type changes its text too. Each name is cut from the text of a function signature, stored with a
 * closing null and listed at the position of its value.
 */
#include "history/HistTypeNames.h"

#include <string_view>
#include <utility>

namespace {

// The compiler spells the argument out: "... [with auto TYPE = CopiedFace; ...]", or "[TYPE = CopiedFace]".
template <auto TYPE>
constexpr std::string_view spell() {
  // Must match the name of the template parameter.
  constexpr std::string_view mark = "TYPE = ";
  std::string_view const text = __PRETTY_FUNCTION__;
  size_t const start = text.find(mark) + mark.size();
  return text.substr(start, text.find_first_of(";]", start) - start);
}

template <auto TYPE>
constexpr auto NAME = [] {
  constexpr std::string_view text = spell<TYPE>();
  static_assert(text[0] != '(', "a type without a name");
  std::array<char, text.size() + 1> name{};
  text.copy(name.data(), text.size());
  return name;
}();

template <class Type, int... VALUES>
constexpr std::array<char const*, sizeof...(VALUES) + 1> makeNames(std::integer_sequence<int, VALUES...>) {
  // Takes every value from 0 to LAST; a gap would have no name and stop the build.
  return {NAME<static_cast<Type>(VALUES)>.data()..., nullptr};
}
template <class Type, Type LAST>
constexpr auto NAMES = makeNames<Type>(std::make_integer_sequence<int, LAST + 1>());

}

// A type added behind the last must replace it here and in the header.
constinit decltype(HistTypeNames::FaceNames) HistTypeNames::FaceNames = NAMES<FaceHistType, BrepBuilderFace>;
constinit decltype(HistTypeNames::EdgeNames) HistTypeNames::EdgeNames = NAMES<EdgeHistType, BrepBuilderEdge>;
constinit decltype(HistTypeNames::CurveNames) HistTypeNames::CurveNames =
    NAMES<CurveHistType, LevelLandingTreadContourForCutter>;
