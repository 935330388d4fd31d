/*
 * Refuses null pointers for four kinds of geometry and then returns the verdict of the matching
 * implementation. The PublicCall is a temporary that ends with the null check, before the
 * implementation runs.
 */
#include "builders/wireframe/ValidatedShape.h"

#include "gensrc/PublicCall.h"

bool ValidatedShape::validateGNode(GNode const* node) const {
  PublicCall().checkNotNull(node, "gnode");
  return validateGNode_(node);
}
bool ValidatedShape::validateCurve(GCurve const* curve) const {
  PublicCall().checkNotNull(curve, "GCurve");
  return validateCurve_(curve);
}
bool ValidatedShape::validatePoint(GPoint const* pnt) const {
  PublicCall().checkNotNull(pnt, "GPoint");
  return validatePoint_(pnt);
}
bool ValidatedShape::isValidGeometry(Geometry const* geometry) const {
  PublicCall().checkNotNull(geometry, "Geometry");
  return isValidGeometry_(geometry);
}
