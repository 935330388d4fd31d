// Types of histories in dumps.
#pragma once

#include "basalt/diagnostics/DumpContext.h"
#include "history/HistTypeNames.h"

// The name of the type, or its number behind the prefix for those that have none.
template <class Names>
void printHistType(ADumpContext& context, Names const& names, int type, char const* prefix = "",
                   char const* unknownPrefix = "") {
  if (type >= 0 && type < int(names.size()) - 1) {
    context.printf("%s%20s", prefix, names[type]);
  } else {
    context.printf("%s%d (UNKNOWN!!!)", unknownPrefix, type);
  }
}

// All keys but the type.
template <class Hist>
void printHistKeys(ADumpContext& context, Hist const& hist) {
  for (int i = 1; i < Hist::SIZE; ++i) context.printf(", %4d", hist.getKeys()[i]);
}
