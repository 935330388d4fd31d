/*
 * Checks the validation of whole bodies as solid, void or open shell. A body is built, then opened
 * or damaged, and validate names a first problem in a GeomValidationInfo. Faces and edges must be
 * sound in shells and solids alike, while closed edges, orientation and one-sided faces are not
 * asked of an open shell. debugValidate also looks for faces that overlap.
 */
#include "topology/validation/GeometryValidation.h"

#include <gtest/gtest.h>

#include <functional>

#include "basalt/diagnostics/Reports.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

// Of height 2 over the unit square. The faces keep to the order of the extrusion.
struct Prism {
  // Declared before geom, which is given a pointer to it, so it is destroyed after geom.
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};

  Prism() {
    geom.setCurGeomGenerator(&generator);
    Owner<CurveLoop> const square = makePolygonLoop({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
    EXPECT_EQ(geom.extrudeCurveLoop(square.get(), XYZ(0, 0, 1), 2, -1, -1, -1, -1, ElementId(), ElementId()),
              ERR_SUCCESS);
  }
  Face* getTop() {
    // Has no end of its own: it must not be called once the top has been removed.
    for (int i = 0;; ++i) {
      XYZ pnt, normal;
      getFace(geom, i)->evaluate(UV(0, 0), pnt, nullptr, nullptr, normal);
      if (normal.z > 0.5) return getFace(geom, i);
    }
  }
};

TEST(GeometryValidationTest, SolidsAreClosedAndLookOut) {
  Prism prism;
  GeomValidationInfo info;
  // Info and message start out filled, to show that a good body clears them.
  info.set(GVI_NULL_FACE);
  AString message = "?";
  EXPECT_TRUE(prism.geom.validate(GVT_SOLID, &info));
  EXPECT_EQ(info.getGeomValidationInfoType(), GVI_VALID);
  EXPECT_EQ(info.getErrorMessage(message), ERR_SUCCESS);
  EXPECT_TRUE(message.isEmpty());
  EXPECT_TRUE(dbgValidateGeom(&prism.geom, GVT_SOLID));
  EXPECT_FALSE(dbgValidateGeom(&prism.geom, 3));

  // A void has its faces turned the other way, so the good solid fails as one until it is flipped.
  EXPECT_FALSE(prism.geom.validate(GVT_VOID, &info));
  EXPECT_EQ(info.getGeomValidationInfoType(), GVI_SOLID_OR_VOID_HAS_WRONG_ORIENTATION);
  prism.geom.flipOrientation();
  EXPECT_TRUE(prism.geom.validate(GVT_VOID, &info));
}

TEST(GeometryValidationTest, OpenBoxesAreShells) {
  Prism prism;
  EXPECT_TRUE(GeometryValidation::isClosedVolume(&prism.geom));
  Arr<Edge const*> topEdges;
  Face* const top = prism.getTop();
  // Goes round the top until an edge comes up again. It has to happen before the removal, which
  // takes the top and its loop out of the body.
  for (Edge const* edge = top->getFirstLoop()->first(); topEdges.find(edge) < 0; edge = edge->next(top)) {
    topEdges.append(edge);
  }
  crs::Set<Edge*> swapped;
  prism.geom.removeFace(top, /*makeInactive=*/false, &swapped, /*pOwnerFace=*/nullptr, /*cleaner=*/nullptr);
  EXPECT_EQ(prism.geom.getNumActiveFaces(), 5);
  EXPECT_EQ(prism.geom.allEdgeCount(), 12);
  for (Edge const* edge : topEdges) {
    // Whichever side the top was on, the face that is left has to be found on side 0.
    EXPECT_TRUE(edge->getFace(0));
    EXPECT_FALSE(edge->getFace(1));
  }
  EXPECT_TRUE(prism.geom.isGeometryOpen());
  EXPECT_FALSE(GeometryValidation::isClosedVolume(&prism.geom));

  GeomValidationInfo info;
  EXPECT_TRUE(prism.geom.validate(GVT_OPEN_SHELL, &info));
  EXPECT_FALSE(prism.geom.validate(GVT_SOLID, &info));
  EXPECT_EQ(info.getGeomValidationInfoType(), GVI_SOLID_OR_VOID_NOT_CLOSED);
  // The first int names the open edge by its place in the list.
  EXPECT_TRUE(prism.geom.getEdgeList()[info.getIntVals()[0]]->isSingleSided(nullptr));
}

TEST(GeometryValidationTest, FirstProblemIsNamed) {
  struct {
    char const* what;
    Owner<Geometry> geom;
    std::function<void(Geometry&)> damage;
    // The two results differ for a body without faces and for a two-sided face: both make a good
    // shell but no solid.
    GeomValidationInfoType asShell, asSolid;
  } cases[] = {
      {"no faces", Owner<Geometry>(new Geometry(TessEpsCntrl())), [](Geometry&) {}, GVI_VALID,
       GVI_SOLID_OR_VOID_HAS_NO_ACTIVE_FACES},
      {"a slot without face", makeBox(), [](Geometry& g) { g.m_faces.append(nullptr); }, GVI_NULL_FACE, GVI_NULL_FACE},
      {"a bad face", makeBox(), [](Geometry& g) { getFace(g, 3)->obsoleteEnvelope(); },
       GVI_FACE_ENVELOPE_IS_NOT_CURRENT, GVI_FACE_ENVELOPE_IS_NOT_CURRENT},
      {"a bad edge", makeBox(), [](Geometry& g) { g.getEdgeList()[7]->getPnt(1) = g.getEdgeList()[7]->getPnt(0); },
       GVI_EDGES_DO_NOT_MEET_ON_FACE, GVI_EDGES_DO_NOT_MEET_ON_FACE},
      {"two-sided", makeBox(), [](Geometry& g) { getFace(g, 3)->setFlag(GF_TWO_SIDED, true); }, GVI_VALID,
       GVI_SOLID_OR_VOID_HAS_ACTIVE_TWO_SIDED_FACES},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.what);
    c.damage(*c.geom);
    GeomValidationOptions options;
    for (GeomValidationType type : {GVT_OPEN_SHELL, GVT_SOLID}) {
      GeomValidationInfo info;
      GeomValidationInfoType const expected = type == GVT_SOLID ? c.asSolid : c.asShell;
      EXPECT_EQ(c.geom->validate(options.setGeomValidationType(type), &info), expected == GVI_VALID);
      EXPECT_EQ(info.getGeomValidationInfoType(), expected);
    }
  }
}

// Two squares on one plane, joined at an edge: the second lies beside the first, or folded back onto it.
TEST(GeometryValidationTest, FoldedFacesOverlap) {
  for (bool isFolded : {false, true}) {
    // The second square runs from the shared edge at x = 1 to x = 2, beside the first, or back to
    // 0.5, over the right half of the first. Both bodies pass validate, and only debugValidate
    // sees the fold.
    double const x = isFolded ? 0.5 : 2;
    Owner<Geometry> const sheet = makePolyhedron({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {x, 0, 0}, {x, 1, 0}},
                                                 {{{0, 1, 2, 3}}, {{2, 1, 4, 5}}});
    GeomValidationInfo info;
    EXPECT_TRUE(sheet->validate(GVT_OPEN_SHELL, &info));
    EXPECT_EQ(sheet->debugValidate(GVT_OPEN_SHELL, &info), !isFolded);
    EXPECT_EQ(info.getGeomValidationInfoType(), isFolded ? GVI_EDGE_HAS_OVERLAPPING_FACES : GVI_VALID);
  }
}

}
