#include "builders/brep/BRepBuilderEdgeGeometry.h"

#include "gensrc/PublicCall.h"

Owner<BRepBuilderEdgeGeometry> BRepBuilderEdgeGeometry::create(GCurve const& curve) {
  PublicCall const call;
  call.checkBoundCurve(&curve, "curve");
  call.checkNotDegenerate(&curve, "curve");
  call.checkOpenOrShort(&curve, "curve");
  return call.translate([&] { return create_(curve); });
}

Owner<BRepBuilderEdgeGeometry> BRepBuilderEdgeGeometry::create(XYZ const& startPoint, XYZ const& endPoint) {
  PublicCall const call;
  call.checkDifferent(startPoint, endPoint, "startPoint", "endPoint");
  return call.translate([&] { return create_(startPoint, endPoint); });
}

BRepBuilderLinearEdgeGeometry::BRepBuilderLinearEdgeGeometry(XYZ const& startPoint, XYZ const& endPoint) {
  PublicCall().checkDifferent(startPoint, endPoint, "startPoint", "endPoint");
  constructor_(startPoint, endPoint);
}

BRepBuilderGenericCurveEdgeGeometry::BRepBuilderGenericCurveEdgeGeometry(GCurve const& curve) { constructor_(curve); }

BRepBuilderGenericCurveEdgeGeometry::BRepBuilderGenericCurveEdgeGeometry(
    BRepBuilderGenericCurveEdgeGeometry const& other)
    : BRepBuilderEdgeGeometry(other) {
  constructor_(other);
}
