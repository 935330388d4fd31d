#include "geomops/sewing/EdgeSegEdgeMap.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "topology/edges/Edge.h"

static char const A_SOURCE[] = "SewShell";

static bool startTogether(EdgeSeg const& a, EdgeSeg const& b, bool isExact) {
  if (isExact) return a.m_startParam == b.m_startParam;
  XYZ startA, startB;
  if (a.m_pEdge->evalxyz(a.m_startParam, startA, nullptr, nullptr) ||
      b.m_pEdge->evalxyz(b.m_startParam, startB, nullptr, nullptr)) {
    return A_FAIL(false, 5, "Edge::evalxyz failed in EdgeSegEdgeMap::operator [].");
  }
  return vecDist(startA, startB) <= TessEpsCntrl().getVertexEps();
}

Edge*& EdgeSegEdgeMap::operator[](EdgeSeg const& key) {
  if (!key.m_pEdge) A_WARN(5, "Null input edge for EdgeSegEdgeMap::operator [].");
  Arr<Entry>& entries = m_entries[key.m_pEdge];
  for (Entry& entry : entries)
    if (key.m_pEdge && startTogether(entry.m_key, key, m_isExact)) return entry.m_pEdge;
  Entry& entry = entries.extend();
  entry.m_key = key;
  return entry.m_pEdge;
}
