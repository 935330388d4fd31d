/*
 * Checks what the validation of edges finds: debugValidate with its record of the first problem,
 * the less strict validate, and edgesAreDegen for pairs of edges that fold back. A table of small
 * changes spoils one edge of a fresh cylinder at a time and compares the kind of problem and its
 * numbers. Further tests set the limits for short edges and for coarse tessellations, the latter
 * by choosing the radius so that the error is a known multiple of the tolerance.
 */
#include <gtest/gtest.h>

#include <functional>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"
#include "topology/edges/EdgesAreDegen.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

Edge* getFirstEdge(Geometry& geom, int face) { return getFace(geom, face)->getFirstLoop()->first(); }

// All checks, without a report. An edge that may collapse may also be short.
struct SilentOptions : DebugGeomValidationOptions {
  explicit SilentOptions(bool allowDegenerateEdges = false) {
    setGeomValidateWarnType(GVW_SILENT);
    setAllowDegenerateEdges(allowDegenerateEdges);
    setCheckForShortEdges(!allowDegenerateEdges);
  }
};

// Every n-th point alone, and the last.
void thinOut(Edge* edge, int n) {
  Arr<EdgePnt> pnts;
  // The last point is kept only if n divides the number of steps. The arc here has 19 points and
  // so 18 steps: n = 18 leaves points 0 and 18, n = 2 leaves ten points.
  for (int i = 0; i < edge->numPnts(); i += n) pnts.append(edge->getPnt(i));
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
}

TEST(EdgeValidation, namesTheFirstProblem) {
  struct {
    char const* what;
    std::function<void(Edge*)> spoil;
    GeomValidationInfoType expected;
    bool isCoarse;                     // found by the check of the tessellation alone
    std::vector<double> numbers = {};  // that the record starts with
  } const cases[] = {
      {"nothing", [](Edge*) {}, GVI_VALID, false},
      {"one face twice", [](Edge* e) { e->setFace(1, e->getFace(0)); }, GVI_FACES_OF_EDGE_ARE_IDENTICAL, false},
      {"inactive face", [](Edge* e) { e->getFace(1)->setFlag(GF_ACTIVE, false); }, GVI_ACTIVE_EDGE_HAS_AN_INACTIVE_FACE,
       false},
      {"one point",
       [](Edge* e) {
         // The first and the last point are stored apart from m_pnts. Emptying it and clearing the
         // mark for the last one leaves just the first.
         e->m_pnts.clear();
         e->m_edgeFlags &= ~(EF_LAST | EF_ARC);
       },
       GVI_EDGE_HAS_TOO_FEW_EDGEPNTS,
       false,
       {1}},
      {"an arc of two points",
       [](Edge* e) {
         thinOut(e, 18);
         // thinOut goes through setEdgePnts, which drops the arc mark. Without it two points would
         // be enough for an edge.
         e->m_edgeFlags |= EF_ARC;
       },
       GVI_EDGE_HAS_TOO_FEW_EDGEPNTS,
       false,
       {2}},
      {"all points in one place",
       [](Edge* e) {
         for (int i = 1; i < e->numPnts(); ++i) e->getPnt(i) = e->getPnt(0);
       },
       GVI_EDGE_IS_DEGENERATE, false},
      {"back to the start", [](Edge* e) { e->m_last = e->m_first; }, GVI_EDGE_IS_CLOSED, false},
      {"a gap between the faces",
       [](Edge* e) { e->getPnt(3)[0][1] += 1e-3; },
       GVI_FACES_DO_NOT_COINCIDE_AT_EDGEPNT,
       true,
       {3, 1e-3}},
      {"few points", [](Edge* e) { thinOut(e, 2); }, GVI_EDGE_TESSELLATION_TOO_COARSE, true},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.what);
    // The steps are 10 degrees, fine enough at this radius. Leaving out every second point makes
    // the distance between arc and chord about four times as large, and this is what the last case
    // relies on.
    Owner<Geometry> const cylinder = makeCylinder(0.15);
    Edge* const edge = getFirstEdge(*cylinder, 0);
    c.spoil(edge);
    GeomValidationInfo info;
    EXPECT_EQ(edge->debugValidate(TessEpsCntrl(), SilentOptions(), &info), c.expected == GVI_VALID);
    EXPECT_EQ(info.getGeomValidationInfoType(), c.expected);
    if (c.expected != GVI_VALID) {
      EXPECT_EQ(info.getPtrVals()[0], edge);
    }
    // Integers are put before doubles, so {3, 1e-3} stands for point 3 and a gap of 1e-3.
    std::vector<double> numbers(info.getIntVals().begin(), info.getIntVals().end());
    numbers.insert(numbers.end(), info.getDoubleVals().begin(), info.getDoubleVals().end());
    ASSERT_GE(numbers.size(), c.numbers.size());
    for (size_t i = 0; i < c.numbers.size(); ++i) EXPECT_NEAR(numbers[i], c.numbers[i], 1e-9);
    // validate() leaves out the costlier look at the tessellation, so problems marked isCoarse
    // pass it.
    EXPECT_EQ(edge->validate(TessEpsCntrl(), &info), c.expected == GVI_VALID || c.isCoarse);
    // Only the collapsed edge is forgiven by this option; an edge that closes on itself is still
    // refused.
    bool const mayCollapse = edge->debugValidate(TessEpsCntrl(), SilentOptions(/*allowDegenerateEdges=*/true), nullptr);
    EXPECT_EQ(mayCollapse, c.expected == GVI_VALID || c.expected == GVI_EDGE_IS_DEGENERATE);

    // Has to come last, since from here on the edge passes whatever was done to it.
    edge->m_next[0] = edge->m_next[1] = nullptr;  // edges that left all rings may be anything
    EXPECT_TRUE(edge->debugValidate(TessEpsCntrl(), SilentOptions(), &info));
    EXPECT_EQ(info.getGeomValidationInfoType(), GVI_VALID);
  }
}

TEST(EdgeValidation, findsShortEdges) {
  Owner<Geometry> const box = makeBox({0.002, 1, 1});
  Edge* edge = getFirstEdge(*box, 2);  // along x
  GeomValidationInfo info;
  EXPECT_FALSE(edge->debugValidate(TessEpsCntrl(), SilentOptions(), &info));
  EXPECT_EQ(info.getGeomValidationInfoType(), GVI_EDGE_IS_TOO_SHORT);
  EXPECT_NEAR(info.getDoubleVals()[0], 0.002, 1e-9);
  // Shortness is checked only on request through the options, so validate() accepts the same edge.
  EXPECT_TRUE(edge->validate(TessEpsCntrl(), &info));
  // The next edge has length 1 and passes the same options.
  EXPECT_TRUE(edge->next(getFace(*box, 2))->debugValidate(TessEpsCntrl(), SilentOptions(), &info));
}

// The radius sets how far the arc of 19 points is from its chords. It is measured 1/18 beside their middles.
TEST(EdgeValidation, coarsenessHasAMargin) {
  // The arc is a half circle in 18 steps of PI/18. A chord lies cos(PI/36) from the centre, and
  // the arc's point 1/18 of a step, or PI/324, beside the middle reaches cos(PI/324) in the same
  // direction. The difference is about 0.00376.
  double const heightOfUnitCircle = std::cos(PI / 324) - std::cos(PI / 36);
  struct {
    double ratio;
    bool isValid, isValidInMode;
    char const* warning;
  } const cases[] = {
      {0.99, true, true, nullptr},
      {1.04, true, true, "a little too coarse"},
      {1.06, false, true, "maxTessToEdgeDist/tessEps = 1.06."},
      {10.1, false, false, nullptr},
  };
  DebugModes::DebugMode const* const mode = DebugModes::find("AllowCoarseEdgeTessellations");
  for (auto const& c : cases) {
    // The error grows in proportion to the radius, so this radius makes it c.ratio times the
    // tolerance.
    Owner<Geometry> const cylinder = makeCylinder(c.ratio * TessEpsCntrl().getTessTol() / heightOfUnitCircle);
    Edge const* const edge = getFirstEdge(*cylinder, 0);
    EXPECT_EQ(edge->debugValidate(TessEpsCntrl(), SilentOptions(), nullptr), c.isValid) << c.ratio;
    // Begins after the first call, so only reports made with the mode on are counted.
    DbgReportCapture reports;
    mode->set(true);
    EXPECT_EQ(edge->debugValidate(TessEpsCntrl(), SilentOptions(), nullptr), c.isValidInMode) << c.ratio;
    mode->set(false);
    // Where no warning is expected, no report may contain the word coarse at all.
    EXPECT_EQ(reports.count(c.warning ? c.warning : "coarse"), c.warning ? 1 : 0) << c.ratio;
  }
}

TEST(EdgesAreDegen, findsEdgesThatTurnBack) {
  struct {
    UV middle, end;
    bool isDegen, isOpposite, isDegenBySign;
  } const cases[] = {
      {{2, 0}, {1, 0}, true, true, true},        // back over the first half
      {{2, 0}, {-1, 0}, true, true, true},       // and beyond its start
      {{1, 0}, {2, 0}, false, false, true},      // straight on
      {{2, 0}, {2, 1}, false, false, false},     // round a corner
      {{2, 0}, {1, 1e-3}, false, false, false},  // not parallel
  };
  for (auto const& c : cases) {
    // The first edge runs from the origin to middle and the second from there to end; {0, 3} only
    // completes the outline.
    Owner<Geometry> const sheet = makeSheet({{{0, 0}, c.middle, c.end, {0, 3}}});
    Face const* const face = getFace(*sheet, 0);
    Edge const *const e1 = face->getFirstLoop()->first(), *const e2 = e1->next(face);
    TessEpsCntrl const tol;
    SCOPED_TRACE(testing::Message() << c.end.u << ' ' << c.end.v);
    EXPECT_EQ(edgesAreDegen(e1, e2, face, tol, false, false, false), c.isDegen);
    EXPECT_EQ(edgesAreDegen(e1, e2, face, tol, false, /*oppositeOnly=*/true, false), c.isOpposite);
    // The sign test also accepts edges that run straight on, so it tells parallel from not
    // parallel and says nothing about turning back.
    EXPECT_EQ(edgesAreDegen(e1, e2, face, tol, /*signTest=*/true, false, false), c.isDegenBySign);
  }
}

}
