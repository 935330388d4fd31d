// One observer for each class whose layout the public interface definitions fix.
#include "Triangulation/quads/TriOrQuadFacet.h"
#include "basalt/Objects.h"
#include "basalt/geometry/XYZ.h"
#include "basalt/objects/VerifyFieldProperties.h"
#include "curves/loops/CurveLoop.h"
#include "solids/blends/VertexPair.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"

namespace {
template <class X>
class LayoutVerifier : public VerifyFieldProperties::SelfRegisteringEventObserver {
 public:
  using Layout = VerifyFieldProperties::TavroClass;
  LayoutVerifier(char const* name, Layout const& layout) : m_name(name), m_layout(layout) {
    m_layout.size = sizeof(X);
    m_layout.align = alignof(X);
  }

  AString getClassName() const override { return m_name; }
  void verifyFields(VerifyFieldProperties& event) override {
    Layout layout = m_layout;
    layout.cls = ARuntimeClass::find(m_name);
    event.verify(layout);
  }

 private:
  char const* m_name;
  Layout m_layout;
};

LayoutVerifier<ConeSurf> const coneSurf("ConeSurf", {.file = "conesurf.nqsd"});
LayoutVerifier<CurveLoop> const curveLoop("CurveLoop", {.file = "curveloop.nqsd"});
LayoutVerifier<CylSurf> const cylSurf("CylSurf", {.file = "cylsurf.nqsd"});
LayoutVerifier<HermiteSurf> const hermiteSurf("HermiteSurf", {.file = "hermitesurf.nqsd"});
LayoutVerifier<Plane> const plane("Plane", {.file = "plane.nqsd"});
LayoutVerifier<RuledSurf> const ruledSurf("RuledSurf", {.file = "ruledsurf.nqsd"});
LayoutVerifier<SurfRev> const surfRev("SurfRev", {.file = "surfrev.nqsd"});
LayoutVerifier<Surface> const surface("Surface", {.file = "surface.nqsd"});
LayoutVerifier<TriOrQuadFacet> const triOrQuadFacet("TriOrQuadFacet", {.flag1 = true,
                                                                       .extent = sizeof(XYZ) + 5 * sizeof(int),
                                                                       .extentAlign = alignof(XYZ),
                                                                       .dataEndsShort = true,
                                                                       .file = "Triangulation/facetingutils.nqsd"});
LayoutVerifier<VertexPair> const vertexPair(
    "VertexPair",
    {.flag0 = true, .flag1 = true, .extent = 2 * sizeof(int), .extentAlign = alignof(int), .file = "vertexpair.nqsd"});
LayoutVerifier<XYZ> const xyz(
    "XYZ",
    {.flag0 = true, .flag1 = true, .extent = 3 * sizeof(double), .extentAlign = alignof(double), .file = "xyz.nqsd"});
}
