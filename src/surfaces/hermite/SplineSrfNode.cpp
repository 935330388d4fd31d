/*
 * Copies the given values into a node, so that it keeps no pointer to the arguments, and moves a
 * node with a transformation.
 */
#include "surfaces/hermite/SplineSrfNode.h"

#include "basalt/Geometry.h"

A_CLASS(SplineSrfNode, ADDTable{8,
                                1,
                                {A_FIELD(SplineSrfNode, m_iPoint), A_FIELD(SplineSrfNode, m_iTangent),
                                 A_FIELD(SplineSrfNode, m_iMixedDer)}})

SplineSrfNode::SplineSrfNode(double const* point, double const (*tangents)[3], double const* mixedDer) {
  if (point) vecScale(point, 1, m_iPoint);
  if (tangents)
    for (int i = 0; i < 2; ++i) vecScale(tangents[i], 1, m_iTangent[i]);
  if (mixedDer) vecScale(mixedDer, 1, m_iMixedDer);
}

void SplineSrfNode::transform(Trf const& trf) {
  trf.transformPoint(m_iPoint);
  // Derivatives are differences of positions, so they go through transformVector: a translation
  // must not change them.
  for (double* vec : {m_iTangent[0], m_iTangent[1], m_iMixedDer}) trf.transformVector(vec);
}
