#include "builders/brep/BRepBuilderEdgeGeometry.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/SimplifyCurve.h"

static char const A_SOURCE[] = "BRepBuilderEdgeGeometry";

A_CLASS_NO_FACTORY(BRepBuilderEdgeGeometry)
A_CLASS_NO_FACTORY(BRepBuilderLinearEdgeGeometry)
A_CLASS_NO_FACTORY(BRepBuilderArcEdgeGeometry)
A_CLASS_NO_FACTORY(BRepBuilderGenericCurveEdgeGeometry)

Owner<BRepBuilderEdgeGeometry> BRepBuilderEdgeGeometry::create_(GCurve const& curve) {
  Owner<GCurve> const simplified = simplifyCurve(curve);
  GCurve const& simplest = simplified ? *simplified : curve;
  switch (simplest.curveType()) {
    case GCT_LINE: {
      XYZ start, end;
      simplest.getEnds(start, end);
      return Owner<BRepBuilderEdgeGeometry>(new BRepBuilderLinearEdgeGeometry(start, end));
    }
    case GCT_ARC:
      return Owner<BRepBuilderEdgeGeometry>(new BRepBuilderArcEdgeGeometry(static_cast<GArc const&>(simplest)));
    default:
      return Owner<BRepBuilderEdgeGeometry>(new BRepBuilderGenericCurveEdgeGeometry(curve));
  }
}

Owner<BRepBuilderEdgeGeometry> BRepBuilderEdgeGeometry::create_(XYZ const& startPoint, XYZ const& endPoint) {
  return Owner<BRepBuilderEdgeGeometry>(new BRepBuilderLinearEdgeGeometry(startPoint, endPoint));
}

void BRepBuilderLinearEdgeGeometry::constructor_(XYZ const& startPoint, XYZ const& endPoint) {
  m_line.assign(GLine(startPoint, endPoint));
}

BRepBuilderLinearEdgeGeometry& BRepBuilderLinearEdgeGeometry::operator=(BRepBuilderLinearEdgeGeometry const& other) {
  m_line.assign(other.m_line);
  return *this;
}

BRepBuilderArcEdgeGeometry& BRepBuilderArcEdgeGeometry::operator=(BRepBuilderArcEdgeGeometry const& other) {
  if (this != &other) m_arc.emplace(*other.m_arc);
  return *this;
}

void BRepBuilderGenericCurveEdgeGeometry::constructor_(GCurve const& curve) {
  m_pCurve = curve.copy();
  if (!m_pCurve) A_WARN(8, "BRepBuilderGenericCurveEdgeGeometry constructor cannot copy input curve.");
  if (curve.curveType() == GCT_LINE || curve.curveType() == GCT_ARC)
    A_WARN(8,
           "Line or arc passed to BRepBuilderGenericCurveEdgeGeometry constructor; a more specific type of "
           "BRepBuilderEdgeGeometry should be used.");
}

void BRepBuilderGenericCurveEdgeGeometry::constructor_(BRepBuilderGenericCurveEdgeGeometry const& other) {
  if (!other.m_pCurve) {
    A_WARN(8, "BRepBuilderGenericCurveEdgeGeometry copy constructor was passed an invalid object - its curve is null.");
    return;
  }
  m_pCurve = other.m_pCurve->copy();
  if (!m_pCurve)
    A_WARN(8, "BRepBuilderGenericCurveEdgeGeometry copy constructor cannot copy a curve - we're in trouble.");
}
