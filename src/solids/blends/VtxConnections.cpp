#include "solids/blends/VtxConnections.h"

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VertexPair";

A_CLASS(VtxConnections, ADDTable{8, 1, {A_FIELD(VtxConnections, m_vtxPairSet)}})

namespace {

template <class Pairs>
void dumpVertexPairs(Pairs const& pairs, AString const* prefix, AString const* suffix) {
  ADumpContext& out = dbgOut();
  if (prefix) out.printf("%s", prefix->c_str());
  out.printf("Vertex connection mapping:\n");
  for (VertexPair const& pair : pairs) out.printf("(%d, %d)\n", pair.first(), pair.second());
  out.printf("End of vertex connection mapping\n");
  if (suffix) out.printf("%s", suffix->c_str());
}

}

void VtxConnections::dbgDumpVertexPairs(AString const* prefix, AString const* suffix) const {
  dbgDumpVertexPairSet(&m_vtxPairSet, prefix, suffix);
}

void dbgDumpVertexPairSet(crs::Set<VertexPair> const* pairs, AString const* prefix, AString const* suffix) {
  if (!pairs) return A_WARN(5, "Invalid input for dbgDumpVertexPairSet.");
  dumpVertexPairs(*pairs, prefix, suffix);
}

void dbgDumpVertexPairArr(Arr<VertexPair> const* pairs, AString const* prefix, AString const* suffix) {
  if (!pairs) return A_WARN(5, "Invalid input for dbgDumpVertexPairArr.");
  dumpVertexPairs(*pairs, prefix, suffix);
}
