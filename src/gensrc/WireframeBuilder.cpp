/*
 * Takes curves and points into a wireframe shape after two checks: the pointer must not be null,
 * and the geometry must be acceptable. The validate methods are public too, so a caller can test
 * an item before adding it.
 */
#include "builders/wireframe/WireframeBuilder.h"

#include "gensrc/PublicCall.h"

void WireframeBuilder::addCurve(GCurve const* curve) {
  PublicCall const call;
  call.checkNotNull(curve, "GCurve");
  // The validator makes its own PublicCall and repeats the null check.
  call.checkArgument(validateCurve(curve), "GCurve", "GCurve is not acceptable for a wireframe shape representation.");
  call.translate([&] { addCurve_(curve); });
}

void WireframeBuilder::addPoint(GPoint const* pnt) {
  PublicCall const call;
  call.checkNotNull(pnt, "GPoint");
  call.checkArgument(validatePoint(pnt), "GPoint", "GPoint is not acceptable for a wireframe shape representation.");
  call.translate([&] { addPoint_(pnt); });
}

void WireframeBuilder::reset() {
  PublicCall().translate([&] { reset_(); });
}

bool WireframeBuilder::validateCurve(GCurve const* curve) {
  PublicCall const call;
  call.checkNotNull(curve, "GCurve");
  return call.translate([&] { return validateCurve_(curve); });
}

bool WireframeBuilder::validatePoint(GPoint const* pnt) {
  PublicCall const call;
  call.checkNotNull(pnt, "GPoint");
  return call.translate([&] { return validatePoint_(pnt); });
}
