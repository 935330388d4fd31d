/*
 * Tests the text that the dump functions write for histories, curve loops, faces and whole
 * geometries, and the comparisons used to order edges for debugging. The dump tests run a function
 * on a context that writes into a string, then compare the whole string or, through expectParts,
 * look for pieces of it in their order. When tags are not unique, a captured report takes the
 * place of the text.
 */
#include "topology/geometry/GeometryDump.h"

#include <gtest/gtest.h>

#include <functional>

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/DebugOrder.h"

namespace {

std::string dump(std::function<void(ADumpContext&)> const& write, int verbosity = 0) {
  AString text;
  ADumpContext context(&text);
  context.setVerbosity(verbosity);
  write(context);
  return text.str();
}

void expectParts(std::string const& text, std::vector<char const*> const& parts) {
  // The search goes on one character behind the start of the last hit, so equal parts need
  // separate hits while different parts may overlap. A missing part leaves the position alone, and
  // the parts after it are still judged.
  size_t at = 0;
  for (char const* part : parts) {
    size_t const found = text.find(part, at);
    EXPECT_NE(found, std::string::npos) << part << "\nis not behind the parts before it in\n" << text;
    if (found != std::string::npos) at = found + 1;
  }
}

TEST(GeometryDumpTest, HistoriesHaveNamesAndRegistrations) {
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  geom.setCurGeomGenerator(&generator);
  FaceHist const known(InvalidFaceHistType, 7, -1), unknown(125, 1, 2);
  Face const named(known, &generator, new Plane, /*normalFlipped=*/false);
  Face const nameless(unknown, &generator, new Plane, /*normalFlipped=*/false);
  Face stranger(/*hist=*/nullptr, new Plane, nullptr, /*normalFlipped=*/false);
  auto const dumpFace = [&](Face const& face) {
    return dump([&](ADumpContext& out) { dumpFaceHist(out, &face, &generator, /*checkRegistration=*/true); });
  };
  EXPECT_EQ(dumpFace(named), "< InvalidFaceHistType,    7,   -1>\n");
  EXPECT_EQ(dumpFace(nameless), "<125 (UNKNOWN!!!),    1,    2>\n");
  EXPECT_EQ(dumpFace(stranger), "without history!!!");
  // With the tag of named, stranger finds that face's history, but the face registered under the
  // tag is named itself, hence the second line.
  stranger.setTag(named.getTag());
  EXPECT_EQ(dumpFace(stranger), "< InvalidFaceHistType,    7,   -1>\n - DIFFERENT face is registered");

  EdgeHist const edgeHist(BlendEdge, 1, 2, 3);
  auto const* const edge = new Edge(&geom, &edgeHist, nullptr, nullptr, /*flip=*/false, /*is3DArc=*/false);
  // Clears the pointer but keeps the history, so the dump still prints the edge's numbers before
  // it says that nothing is registered.
  generator.getGeomTableForWrite()->clearGeomPointerForId(edge->getTag());
  EXPECT_EQ(dump([&](ADumpContext& out) { dumpEdgeHist(out, edge, &generator, /*checkRegistration=*/true); }),
            "<           BlendEdge,    1,    2,    3> - NOT registered ");

  GLine line;
  generator.updateForCurve(&line, CurveHist(MullionCurve, 4, 3, 2, 1));
  // This id gets a history but no curve, so its line ends without the word registered. Passing no
  // curve to dumpCurveHist lists the histories of both ids, the greater tag first.
  generator.appendCurveHist(generator.getGeomTableForWrite()->reserveId(1), CurveHist(CopiedCurve, 9, 9, 9, 9));
  EXPECT_EQ(dump([&](ADumpContext& out) { dumpCurveHist(out, nullptr, &generator, false); }),
            "tag=4 :          CopiedCurve,    9,    9,    9,    9>\n"
            "tag=3 :         MullionCurve,    4,    3,    2,    1> registered\n");
}

TEST(GeometryDumpTest, CurveLoopsStartAtTheLowestTag) {
  Owner<CurveLoop> const loop = makePolygonLoop({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}});
  int tag = 9;
  // Tags the curves 9, 4 and -1 in loop order. The start at the lowest tag picks 4, so -1 does not
  // count as one; from there the loop goes on through -1 round to 9.
  for (CurveLoopIter it(*loop); !it.isDone(); it.increment(), tag = tag == 9 ? 4 : -1) it.data()->setTag(tag);
  for (bool fromLowest : {false, true}) {
    std::string const text =
        dump([&](ADumpContext& out) { dumpCurveLoop(out, loop.get(), /*generator=*/nullptr, fromLowest); });
    if (fromLowest) {
      expectParts(text, {"open=0 with 3 curves\n", "   curve 1/3 :\n      tag=4, Line <1.0", "tag=-1", "tag=9"});
    } else {
      expectParts(text, {"   0) tag=9, Line <0.000000 0.000000 0.000000>-<1.0", "1) tag=4", "2) tag=-1"});
    }
  }
}

TEST(GeometryDumpTest, FacesWithoutSurfaceAreDumped) {
  Owner<Geometry> const box = makeBox();
  auto const dumpFace = [&](Face const& face) {
    return dump([&](ADumpContext& out) { face.dump(out); }, /*verbosity=*/1);
  };
  expectParts(dumpFace(*getFace(*box, 1)),
              {": active, CT_Model, normal flipped, one-sided, one-sided-graphics, NOT transparent, NOT "
               "Surface Transparent, Plane, materialId: -1\n",
               "Normal At Origin = (", " 1.000000):\n", "Surface = ", "   Envelope <", " 1.000000> der1=<",
               "Loop #0:\n", "No face regions.\n"});
  // The dump has to go on to the face regions instead of stopping at the missing surface.
  Face const bare(/*hist=*/nullptr, /*surface=*/nullptr, /*geom=*/nullptr, /*normalFlipped=*/false);
  expectParts(dumpFace(bare), {"Unknown", "No surface!\n", "No face regions.\n"});
}

TEST(GeometryDumpTest, GeometriesAreListed) {
  Owner<Geometry> const box = makeBox();
  expectParts(dump([&](ADumpContext& out) { box->dump(out); }),
              {"  Geometry [m_geometryTag = -1]: has 6 faces\n", "Face = ", "Face = "});
  for (bool sorted : {false, true}) {
    std::string const text = dump([&](ADumpContext& out) {
      dumpGeometryEdges(out, box.get(), sorted, /*withFaceTagsAndEdges=*/true, /*withHistory=*/true);
    });
    expectParts(text, {"Dumping geometry ...\n", sorted ? "   face 5/6 ) - normal is flipped=" : "   Face tag=6 - ",
                       "\n         with 2 faces and 2 edge pnts.\n         flip on face=1, ends in loop order <"});
  }
  auto const listTags = [&] {
    return dump([&](ADumpContext& out) { box->dumpActiveFaceEdgeHistories(out, /*withEdges=*/true, nullptr); });
  };
  expectParts(listTags(), {"Geometry has 6 unique active face  tags...\n   0)=1,  1)=2,  ",
                           "\nGeometry has 12 active edges...\n   0)=101,  ", "9)=110,  \n   10)=111,  11)=112,  \n"});
  // Two faces now share tag 2, so the listing writes nothing and reports instead.
  getFace(*box, 0)->setTag(2);
  DbgReportCapture const reports;
  EXPECT_EQ(listTags(), "");
  EXPECT_EQ(reports.count("Geometry has non-unique face and/or edge tags"), 1);
}

TEST(DebugOrderTest, PlaceCountsBeforeSize) {
  EXPECT_EQ(DBG_Vec3dCompare(XYZ(), XYZ(0.5e-6, 0, 0), 1e-6), 0);
  EXPECT_EQ(DBG_Vec3dCompare(XYZ(), XYZ(2e-6, -1, 0), 1e-6), -1);
  Envelope const a(UV(0, 0), UV(1, 9)), b(UV(0, 1), UV(1, 2)), c(UV(0, 0), UV(1, 8));
  using Order = DBG_CompareEnvelopesByLocationAndSize;
  // The low corners of a and b differ, (0, 0) against (0, 1), so a comes first although it is far
  // larger. a and c share the corner, and the height of 9 against 8 decides.
  EXPECT_EQ(Order::compare(a, b, 1e-6), -1);
  EXPECT_EQ(Order::compare(a, c, 1e-6), 1);
  // Used as a predicate, the order is true for this pair, where compare gives 1, so the larger
  // envelope goes first. A tolerance of 2 swallows the difference of 1 and makes both equal.
  EXPECT_TRUE(Order(1e-6)(a, c));
  EXPECT_FALSE(Order(2)(a, c));
}

TEST(DebugOrderTest, EdgesAreMetOnceFromTheGreatestOn) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {9, 9}), makeHole({3, 3}, {6, 6})});
  std::vector<int> tags;
  // The walk follows loop order from the edge with the greatest envelope, here 102, and wraps
  // round at the end, so 101 comes last.
  for (DBG_ConstEdgeLoopIterShiftedByEnvelope it(getFace(*sheet, 0), 1e-6); !it.isDone(); it.increment()) {
    tags.push_back(it.data()->getTag());
  }
  EXPECT_EQ(tags, (std::vector<int>{102, 103, 104, 105, 106, 107, 108, 101}));
}

}
