#include "faceops/regions/FaceRegionArrangement.h"

#include <cmath>

#include "basalt/Codes.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "FaceRegionUtil";

double FaceRegionNode::getParamOnEdge(Edge const* edge) const {
  int const i = m_edges.find(const_cast<Edge*>(edge));
  return i < 0 ? -1 : m_params[i];
}

void FaceRegionNode::addEdgeParam(Edge* edge, double param) {
  int const i = m_edges.find(edge);
  if (i < 0) {
    m_edges.append(edge);
    m_params.append(param);
  } else if (std::abs(m_params[i] - param) > DOUBLE_EPS) {
    A_WARN(5, "Edge is already there with different param. Self intersection or tolerance issue");
  }
}

void FaceRegionNode::absorb(FaceRegionNode const& other) {
  for (int i = 0; i < other.m_edges.size(); ++i) addEdgeParam(other.m_edges[i], other.m_params[i]);
}
