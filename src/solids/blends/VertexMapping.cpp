#include "solids/blends/VertexMapping.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "solids/blends/BlendSection.h"
#include "solids/blends/TwistMinimizer.h"
#include "solids/blends/ValidateVertexPairSet.h"

static char const A_SOURCE[] = "CreateBlend";

namespace {

Err joinToPoint(BlendSection const& section, bool isPointFirst, crs::Set<VertexPair>* pairs) {
  if (section.getNumLoopCurves() < 1)
    return A_FAIL(ERR_FAILURE, 5, "createDefaultVertexMappingForBlendSections: expected to find a curve loop.");
  for (int i = 0; i < section.m_numCurves; ++i) pairs->insert(isPointFirst ? VertexPair(0, i) : VertexPair(i, 0));
  return ERR_SUCCESS;
}

// What the longer chain has too many ends at the last vertex of the shorter one.
void joinOpenLoops(int numFrom, int numTo, crs::Set<VertexPair>* pairs) {
  for (int i = 0; i <= std::max(numFrom, numTo); ++i) pairs->insert({std::min(i, numFrom), std::min(i, numTo)});
}

}

Err createDefaultVertexMappingForBlendSections(BlendSection const* from, BlendSection const* to,
                                               crs::Set<VertexPair>* pairs) {
  if (!from || !to || !pairs)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createDefaultVertexMappingForBlendSections.");
  pairs->clear();
  if (from->m_pPoint && to->m_pPoint) {
    pairs->insert({0, 0});
    return ERR_SUCCESS;
  }
  if (from->m_pPoint) return joinToPoint(*to, /*isPointFirst=*/true, pairs);
  if (to->m_pPoint) return joinToPoint(*from, /*isPointFirst=*/false, pairs);

  if (from->isOpen() != to->isOpen())
    return A_FAIL(ERR_FAILURE, 5,
                  "Mix of closed and open loops not supported by createDefaultVertexMappingForBlendSections.");
  int const counts[2] = {from->getNumLoopCurves(), to->getNumLoopCurves()};
  if (from->isOpen()) {
    joinOpenLoops(counts[0], counts[1], pairs);
    return ERR_SUCCESS;
  }
  if (!from->m_pLoop || !to->m_pLoop)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "createDefaultVertexMappingForBlendSections: missing valid curve loop(s).");
  TwistMinimizer const minimizer(from->m_pLoop.get(), from->m_pTrf.get(), to->m_pLoop.get(), to->m_pTrf.get(), pairs);
  return !minimizer.constructedOk() || validateVertexPairSet(*pairs, counts) ? ERR_FAILURE : ERR_SUCCESS;
}

Err remapVertexIndices(int side, int numVertices, crs::Set<VertexPair>* pairs) {
  if ((side != 0 && side != 1) || !pairs) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for remapVertexIndices");
  crs::Set<VertexPair> const before = std::move(*pairs);
  pairs->clear();
  for (VertexPair pair : before) {
    int& index = side == 0 ? pair.first() : pair.second();
    if (index == -1) return ERR_FAILURE;
    if (index != 0) index = numVertices - index;
    pairs->insert(pair);
  }
  return ERR_SUCCESS;
}
