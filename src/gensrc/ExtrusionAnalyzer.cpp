#include "solids/analysis/ExtrusionAnalyzer.h"

#include "gensrc/PublicCall.h"

// Plain: its outcome tells what went wrong.
Owner<ExtrusionAnalyzer> ExtrusionAnalyzer::create(Geometry const* solidGeometry, Plane const* plane, XYZ direction,
                                                   ExtrusionAnalyzerCreateOutcome* outcome) {
  PublicCall const call;
  call.checkNotNull(solidGeometry, "solidGeometry");
  call.checkNotNull(plane, "plane");
  call.checkNotNull(outcome, "outcome");
  return create_(solidGeometry, plane, direction, outcome);
}

Owner<ExtrusionAnalyzer> ExtrusionAnalyzer::createForAPI(Geometry const* solidGeometry, Plane const* plane,
                                                         XYZ direction) {
  PublicCall const call;
  call.checkNotNull(solidGeometry, "solidGeometry");
  call.checkNotNull(plane, "plane");
  return call.translate([&] { return createForAPI_(solidGeometry, plane, direction); });
}

crs::Map<GFace const*, ExtrusionAnalyzerFaceAlignment::Enum> ExtrusionAnalyzer::calculateFaceAlignment() const {
  return PublicCall().translate([&] { return calculateFaceAlignment_(); });
}

GFace* ExtrusionAnalyzer::getExtrusionBase() const {
  return PublicCall().translate([&] { return getExtrusionBase_(); });
}

XYZ ExtrusionAnalyzer::getExtrusionDirection() const {
  return PublicCall().translate([&] { return getExtrusionDirection_(); });
}

double ExtrusionAnalyzer::getStartParameter() const {
  return PublicCall().translate([&] { return getStartParameter_(); });
}

double ExtrusionAnalyzer::getEndParameter() const {
  return PublicCall().translate([&] { return getEndParameter_(); });
}
