/*
 * Gathers copies of curves and points as sub-nodes of one representation, created on demand and
 * given its object type at that moment. The checks are those of a temporary ValidatedShape;
 * addCurve_ and addPoint_ themselves run none.
 */
#include "builders/wireframe/WireframeBuilder.h"

#include "builders/wireframe/ValidatedShape.h"
#include "pictor/curves/GCurve.h"

A_CLASS_NO_FACTORY(WireframeBuilder)

// What the host knows such representations by.
static constexpr int WIREFRAME_OBJECT_TYPE = 3;

WireframeBuilder::WireframeBuilder() = default;

Owner<GRep>& WireframeBuilder::getOrCreateGRep_() {
  // Also true after a reset, or once a caller has taken the representation out of its owner.
  if (!m_rep) {
    m_rep.reset(new GElement);
    m_rep->setObjectType(WIREFRAME_OBJECT_TYPE);
  }
  return m_rep;
}

void WireframeBuilder::addCurve_(GCurve const* curve) { getOrCreateGRep_()->attachSubNode(curve->copy().release()); }
void WireframeBuilder::addPoint_(GPoint const* pnt) { getOrCreateGRep_()->attachSubNode(pnt->copy().release()); }

bool WireframeBuilder::validateCurve_(GCurve const* curve) { return ValidatedShape().validateCurve(curve); }
bool WireframeBuilder::validatePoint_(GPoint const* pnt) { return ValidatedShape().validatePoint(pnt); }
